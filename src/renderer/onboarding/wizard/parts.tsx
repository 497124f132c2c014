import {
  type ComponentProps,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
} from 'react'
import { OSKIN_PORTRAIT_URL } from '../../personas/portraits.ts'
import { Button } from '../../widgets/Button.tsx'
import { useStore } from '../../workbench/store.ts'
import styles from './parts.module.css'
import type { OnboardingWizard } from './wizard.ts'
import type { WizardState } from './wizard-state.ts'

export const WizardContext = createContext<OnboardingWizard | null>(null)

export function useWizard(): OnboardingWizard {
  return useContext(WizardContext)!
}

export function useWizardState<Value>(select: (state: WizardState) => Value): Value {
  return useStore(useWizard().state, select)
}

/** One line in Oskin's voice. */
export function OnboardingGuideLine({ children }: { children: ReactNode }) {
  return (
    <div className={styles.guide}>
      <img src={OSKIN_PORTRAIT_URL} alt="" />
      <p>{children}</p>
    </div>
  )
}

/** What was found or is to be done, with its buttons below. */
export function Card({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section className={styles.card}>
      <h2>{title}</h2>
      {children}
    </section>
  )
}

export function Buttons({ children }: { children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>
}

/** The button for the next step. It takes the focus if that was lost with what stood here before. */
export function NextButton(props: ComponentProps<typeof Button>) {
  const button = useRef<HTMLButtonElement>(null)
  // Also when the button is enabled again: a disabled one loses the focus.
  useEffect(() => {
    if (!props.disabled && document.activeElement === document.body) button.current?.focus()
  }, [props.disabled])
  return <Button ref={button} look="primary" {...props} />
}

export function SkipStepButton() {
  const { skipStep } = useWizard()
  return (
    <Button look="quiet" onClick={skipStep}>
      Skip for now
    </Button>
  )
}
