import type { OnboardingAnswers, OnboardingState } from '../../../shared/application/state.ts'
import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { SetupActivityItem } from '../../../shared/onboarding/setup.ts'
import { record, text } from '../../../shared/values.ts'
import type { Store } from '../../workbench/store.ts'
import { clampOnboardingStep } from './choices.ts'

/** What is known of the operator's own coding agent. `isChecking`: the operator asked for a look. */
export type ClaudeState =
  | { kind: 'searching' }
  | { kind: 'missing'; help: 'ask' | 'install' | 'path'; isChecking: boolean }
  | { kind: 'found' }
  | { kind: 'signed-out'; error: string; isSigningIn: boolean; isChecking: boolean }
  | { kind: 'signed-in'; email?: string; plan?: string }

export type SetupRunState =
  | { kind: 'none' }
  | { kind: 'launching' }
  /** `hasEnded`: the agent is done, but the folder hasn't reported itself connected. */
  | { kind: 'running'; hasEnded: boolean }
  /** The operator runs the prompt; empty until it is known. `problem`: what the agent failed of. */
  | { kind: 'by-hand'; prompt: string; problem: string }
  | { kind: 'folder-gone' }
  | { kind: 'connected'; title: string; body: string }

type NumberedActivity = Pick<SetupActivityItem, 'icon' | 'text'> & { id: number }

export interface WizardState {
  step: number
  answers: OnboardingAnswers
  /** The folder whose layer was installed. */
  workspaceRoot: string | null
  /** Whether the folder had no `.orrelin` layer before. */
  isNewLayer: boolean
  isInstalling: boolean
  folderError: string
  claude: ClaudeState
  claudeVersion: string
  run: SetupRunState
  /** The newest of what the agent did. */
  activity: readonly NumberedActivity[]
  /** The end of what the agent printed. */
  rawOutput: string
}

export interface WizardParts {
  state: Store<WizardState>
  bridge: KelvoOS
  log: (event: string, details?: Record<string, unknown>) => void
}

export function initialWizardState(stored: OnboardingState | null): WizardState {
  return {
    step: clampOnboardingStep(stored?.step),
    answers: readAnswers(stored?.answers),
    workspaceRoot: text(stored?.workspaceRoot) || null,
    isNewLayer: false,
    isInstalling: false,
    folderError: '',
    claude: { kind: 'searching' },
    claudeVersion: '',
    run: { kind: 'none' },
    activity: [],
    rawOutput: '',
  }
}

/** An answer that isn't a text is asked for again. */
function readAnswers(stored: unknown): OnboardingAnswers {
  return Object.fromEntries(
    Object.entries(record(stored)).filter(([, answer]) => answer && typeof answer === 'string'),
  )
}
