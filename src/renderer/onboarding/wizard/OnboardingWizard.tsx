import { useEffect, useState } from 'react'
import type { OnboardingState } from '../../../shared/application/state.ts'
import { kelvoOS } from '../../bridge.ts'
import { APP_LOGO_URL } from '../../styles/logo.ts'
import { Button } from '../../widgets/Button.tsx'
import { useScreenHotkeys } from '../../widgets/hotkey-router.ts'
import { useStore } from '../../workbench/store.ts'
import { Gate } from '../Gate.tsx'
import { ClaudeStep } from './ClaudeStep.tsx'
import { ONBOARDING_STEP_TITLES } from './choices.ts'
import { FirstLightStep } from './FirstLightStep.tsx'
import { IntakeStep } from './IntakeStep.tsx'
import styles from './OnboardingWizard.module.css'
import { WizardContext } from './parts.tsx'
import { WorkspaceStep } from './WorkspaceStep.tsx'
import { createOnboardingWizard } from './wizard.ts'

interface OnboardingWizardProps {
  initialState: OnboardingState | null
  onDone: (state: OnboardingState) => void
}

const STEPS = [IntakeStep, WorkspaceStep, ClaudeStep, FirstLightStep]

export function OnboardingWizard({ initialState, onDone }: OnboardingWizardProps) {
  const [wizard] = useState(() =>
    createOnboardingWizard({ bridge: kelvoOS, stored: initialState, onDone }),
  )
  useEffect(() => wizard.start(), [wizard])
  const step = useStore(wizard.state, (state) => state.step)
  // Swallows the workbench's hotkeys: what they open would show up once the wizard is done.
  useScreenHotkeys(true, () => true)
  const Step = STEPS[step]!

  return (
    <Gate label="Set up Orrelin OS" className={styles.wizard}>
      <header className={styles.header}>
        <div className={styles.brand}>
          <img src={APP_LOGO_URL} alt="" />
          Orrelin OS
        </div>
        <Progress step={step} />
        <Button look="quiet" onClick={wizard.skipAll}>
          Skip setup
        </Button>
      </header>
      <main className={styles.step}>
        <WizardContext value={wizard}>
          <Step />
        </WizardContext>
      </main>
    </Gate>
  )
}

function Progress({ step }: { step: number }) {
  const count = ONBOARDING_STEP_TITLES.length
  const title = ONBOARDING_STEP_TITLES[step]
  return (
    <div
      role="progressbar"
      aria-label={`Setup step ${step + 1} of ${count}: ${title}`}
      aria-valuemin={1}
      aria-valuemax={count}
      aria-valuenow={step + 1}
      className={styles.progress}
    >
      <span>{title}</span>
      {ONBOARDING_STEP_TITLES.map((name, index) => (
        <i
          key={name}
          title={name}
          data-state={index === step ? 'active' : index < step ? 'done' : 'ahead'}
        />
      ))}
    </div>
  )
}
