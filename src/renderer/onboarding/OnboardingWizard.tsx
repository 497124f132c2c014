import { type ReactNode, useEffect, useState } from 'react'
import type { OnboardingAnswers, OnboardingState } from '../../shared/application/state.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { OSKIN_PORTRAIT_URL } from '../personas/portraits.ts'
import { Button } from '../widgets/Button.tsx'
import { ErrorNote } from '../widgets/Note.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import { TextField } from '../widgets/TextField.tsx'
import styles from './OnboardingWizard.module.css'
import { clampStep, LAST_STEP } from './wizard-step.ts'

const NAME_LIMIT = 80

interface OnboardingWizardProps {
  initialState: OnboardingState | null
  onDone: (state: OnboardingState) => void
}

function log(event: string, details?: Record<string, unknown>): void {
  kelvoOS.logOnboardingEvent(event, details).catch(() => {})
}

/** Progress is a convenience: when it can't be written, the wizard starts over next time. */
async function store(patch: Partial<OnboardingState>): Promise<void> {
  await kelvoOS.setOnboardingState(patch).catch(() => {})
}

export function OnboardingWizard({ initialState, onDone }: OnboardingWizardProps) {
  const [step, setStep] = useState(() => clampStep(initialState?.step))
  const [answers, setAnswers] = useState<OnboardingAnswers>(initialState?.answers ?? {})
  const [folder, setFolder] = useState(initialState?.workspaceRoot)
  const [isConnecting, setIsConnecting] = useState(false)
  const [error, setError] = useState('')

  useEffect(() => log('step_viewed', { step }), [step])

  function next() {
    const trimmed = answers.name?.trim().slice(0, NAME_LIMIT)
    const kept: OnboardingAnswers = trimmed ? { ...answers, name: trimmed } : answers
    setAnswers(kept)
    log('step_completed', { step })
    void store({ step: step + 1, answers: kept })
    setStep(step + 1)
  }

  async function finish(details?: Record<string, unknown>) {
    const state = { completed: true, step, answers, ...(folder && { workspaceRoot: folder }) }
    await store(state)
    log('onboarding_completed', details)
    onDone({ version: 2, ...state, updatedAt: new Date().toISOString() })
  }

  function skip() {
    log('step_skipped', { step, scope: 'wizard' })
    void finish({ skipped: true, atStep: step })
  }

  async function connect() {
    setError('')
    setIsConnecting(true)
    try {
      const workspace = await kelvoOS.openFolderDialog()
      if (workspace?.path) await install(workspace.path)
    } catch (failure) {
      setError(errorMessage(failure))
    }
    setIsConnecting(false)
  }

  async function install(root: string) {
    const layer = await kelvoOS.initWorkspaceLayer(root, answers)
    if (!layer.ok) throw new Error(layer.error)
    log('layer_installed', { created: layer.created, root: layer.root })
    setFolder(layer.root)
    void store({ workspaceRoot: layer.root })
  }

  const steps: ReactNode[] = [
    <form
      key="name"
      onSubmit={(event) => {
        event.preventDefault()
        next()
      }}
    >
      <h1>What should we call you?</h1>
      <p>I'm Oskin. I keep the day in order here. Your name stays on this computer.</p>
      <TextField
        label="Your name"
        value={answers.name ?? ''}
        maxLength={NAME_LIMIT}
        autoFocus
        onChange={(event) => setAnswers({ ...answers, name: event.target.value })}
      />
      <Button look="primary" type="submit">
        Continue
      </Button>
    </form>,

    <section key="folder">
      <h1>Which folder do you work in?</h1>
      <p>
        Agents, files and terminals open there. A small <code>.orrelin</code> folder is added to it
        for tasks, notes and memory; nothing else changes.
      </p>
      {folder && (
        <p className={styles.folder}>
          <span>
            <strong>{lastPathSegments(folder)}</strong> is connected.
          </span>
          <code>{folder}</code>
        </p>
      )}
      {error && <ErrorNote message={error} />}
      <div className={styles.buttons}>
        <Button
          look={folder ? 'plain' : 'primary'}
          autoFocus={!folder}
          disabled={isConnecting}
          onClick={connect}
        >
          {isConnecting ? 'Connecting…' : folder ? 'Choose another folder…' : 'Choose a folder…'}
        </Button>
        <Button
          look={folder ? 'primary' : 'quiet'}
          autoFocus={!!folder}
          disabled={isConnecting}
          onClick={next}
        >
          {folder ? 'Continue' : 'Later'}
        </Button>
      </div>
    </section>,

    <section key="finish">
      <h1>{answers.name ? `Ready when you are, ${answers.name}.` : 'Ready when you are.'}</h1>
      <p>
        {folder
          ? `The workbench opens on ${lastPathSegments(folder)}.`
          : 'The workbench opens on the built-in Core. Connect a folder from the home screen whenever you like.'}{' '}
        You can run this setup again from Settings.
      </p>
      <Button
        look="primary"
        autoFocus
        onClick={() => finish(folder ? undefined : { withoutWorkspace: true })}
      >
        Open the workbench
      </Button>
    </section>,
  ]

  return (
    <main className={styles.wizard}>
      <div className={styles.card}>
        <img src={OSKIN_PORTRAIT_URL} alt="Oskin" />
        {steps[step]}
      </div>
      <footer className={styles.footer}>
        <Button look="quiet" disabled={step === 0} onClick={() => setStep(step - 1)}>
          Back
        </Button>
        <span>
          Step {step + 1} of {LAST_STEP + 1}
        </span>
        <Button look="quiet" onClick={skip}>
          Skip setup
        </Button>
      </footer>
    </main>
  )
}
