import type { OnboardingAnswers, OnboardingState } from '../../../shared/application/state.ts'
import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { errorMessage } from '../../../shared/values.ts'
import { createStore } from '../../workbench/store.ts'
import { createClaudeCheck } from './claude-check.ts'
import { createSetupRun } from './setup-run.ts'
import { initialWizardState } from './wizard-state.ts'

export const NAME_LIMIT = 80

const INSTALL_FAILED = 'The .orrelin layer could not be installed in that folder.'

interface WizardOptions {
  bridge: KelvoOS
  stored: OnboardingState | null
  onDone: (state: OnboardingState) => void
}

/**
 * The first run, without its page. Every answer and step is stored at once, so that a new start goes
 * on where the last one ended; a record that can't be written stops nobody.
 */
export function createOnboardingWizard({ bridge, stored, onDone }: WizardOptions) {
  const state = createStore(initialWizardState(stored))
  const parts = { state, bridge, log }
  const claude = createClaudeCheck(parts)
  const run = createSetupRun(parts)
  let isFinishing = false

  function log(event: string, details?: Record<string, unknown>): void {
    bridge.logOnboardingEvent(event, details).catch(() => {})
  }

  async function save(patch: Partial<OnboardingState>): Promise<void> {
    await bridge.setOnboardingState(patch).catch(() => {})
  }

  /** What every record of progress holds. */
  function progress(): Pick<OnboardingState, 'answers' | 'workspaceRoot'> {
    const { answers, workspaceRoot } = state.get()
    return { answers, ...(workspaceRoot !== null && { workspaceRoot }) }
  }

  function show(step: number): void {
    state.set({ step })
    log('step_viewed', { step })
    if (step === 2) void claude.look()
    if (step === 3) run.begin()
  }

  function leave(event: 'step_completed' | 'step_skipped'): void {
    const { step } = state.get()
    log(event, { step })
    void save({ step: step + 1, ...progress() })
    show(step + 1)
  }

  function answer(given: OnboardingAnswers): void {
    state.set({ answers: { ...state.get().answers, ...given } })
    void save({ answers: given })
  }

  async function installLayer(): Promise<void> {
    const folder = await bridge.openFolderDialog()
    if (!folder?.path) return
    const layer = await bridge.initWorkspaceLayer(folder.path, state.get().answers)
    if (!layer.ok) throw new Error(layer.error || INSTALL_FAILED)
    const { created, root = folder.path } = layer
    state.set({ workspaceRoot: root, isNewLayer: created, isInstalling: false })
    log('layer_installed', { created, root })
    void save(progress())
    if (state.get().step === 3) run.begin()
  }

  async function finish(details?: Record<string, unknown>): Promise<void> {
    if (isFinishing) return
    isFinishing = true
    const record = { completed: true, step: state.get().step, ...progress() }
    await save(record)
    log('onboarding_completed', details)
    onDone({ version: 2, ...record, updatedAt: new Date().toISOString() })
  }

  return {
    state,
    claude,
    run,
    answer,
    giveName(typed: string): void {
      const name = typed.trim().slice(0, NAME_LIMIT)
      if (!name) return
      answer({ name })
      leave('step_completed')
    },
    next: () => leave('step_completed'),
    skipStep: () => leave('step_skipped'),
    async chooseFolder(): Promise<void> {
      if (state.get().isInstalling) return
      state.set({ isInstalling: true, folderError: '' })
      try {
        await installLayer()
      } catch (error) {
        state.set({ folderError: errorMessage(error) })
      }
      state.set({ isInstalling: false })
    },
    finish,
    skipAll(): void {
      const { step } = state.get()
      log('step_skipped', { step, scope: 'wizard' })
      void finish({ skipped: true, atStep: step })
    },
    /** Shows the step where the operator left off. Answers how to end the wizard. */
    start(): () => void {
      show(state.get().step)
      return () => {
        claude.stop()
        run.stop()
      }
    },
  }
}

export type OnboardingWizard = ReturnType<typeof createOnboardingWizard>
