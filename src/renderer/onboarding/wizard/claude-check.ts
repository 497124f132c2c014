import { formatCliVersion } from '../../../shared/agents/claude-auth.ts'
import type { ClaudeState, WizardParts } from './wizard-state.ts'

const MISSING_PAUSE_MS = 3000
const SIGN_IN_PAUSE_MS = 2500

/**
 * Finds the operator's own coding agent and its sign-in. What is missing is looked for again and
 * again, each time a while after the last answer, so that the operator needn't come back and click.
 */
export function createClaudeCheck({ state, bridge, log }: WizardParts) {
  const logged = new Set<string>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isAsking = false
  let isStopped = false

  function logOnce(event: string, version: string | undefined): void {
    if (logged.has(event)) return
    logged.add(event)
    log(event, { version: version ?? '' })
  }

  function missing(): ClaudeState {
    const { claude } = state.get()
    const help = claude.kind === 'missing' ? claude.help : 'ask'
    return { kind: 'missing', help, isChecking: false }
  }

  async function hasProgram(): Promise<boolean> {
    const answer = await bridge.checkReadiness().catch(() => null)
    if (!answer?.ok || !answer.claudeOnPath) return false
    logOnce('claude_detected', answer.claudeVersion)
    if (isStopped) return true
    state.set({ claudeVersion: formatCliVersion(answer.claudeVersion), claude: { kind: 'found' } })
    return true
  }

  async function readSignIn(): Promise<ClaudeState> {
    const status = await bridge.claudeAuthStatus().catch(() => null)
    const { ok = false, installed = false, authenticated = false, version, error } = status ?? {}
    log('claude_auth_checked', { installed, authenticated })
    if (ok && installed && authenticated) {
      logOnce('claude_authenticated', version)
      if (version && !isStopped) state.set({ claudeVersion: formatCliVersion(version) })
      return { kind: 'signed-in', email: status?.email, plan: status?.subscriptionType }
    }
    if (ok && !installed) return missing()
    const { claude } = state.get()
    const isSigningIn = claude.kind === 'signed-out' && claude.isSigningIn
    return { kind: 'signed-out', error: error ?? '', isSigningIn, isChecking: false }
  }

  async function look(): Promise<void> {
    clearTimeout(timer)
    if (isAsking) return
    isAsking = true
    const isFound = state.get().claude.kind === 'signed-out' || (await hasProgram())
    const claude = isFound ? await readSignIn() : missing()
    isAsking = false
    if (isStopped) return
    state.set({ claude })
    lookLater()
  }

  function lookLater(): void {
    clearTimeout(timer)
    const { step, claude } = state.get()
    if (isStopped || isAsking || step !== 2) return
    if (claude.kind === 'missing') timer = setTimeout(look, MISSING_PAUSE_MS)
    if (claude.kind === 'signed-out' && claude.isSigningIn) {
      timer = setTimeout(look, SIGN_IN_PAUSE_MS)
    }
  }

  return {
    look,
    /** Looks at once. What is shown stays meanwhile: a sign-in under way must not lose its terminal. */
    checkNow(): void {
      const { claude } = state.get()
      if ('isChecking' in claude) state.set({ claude: { ...claude, isChecking: true } })
      void look()
    },
    help(help: 'ask' | 'install' | 'path'): void {
      state.set({ claude: { kind: 'missing', help, isChecking: help === 'path' } })
      if (help === 'path') void look()
    },
    signIn(): void {
      const { workspaceRoot } = state.get()
      log('claude_login_launched', { hasWorkspace: workspaceRoot !== null })
      state.set({
        claude: { kind: 'signed-out', error: '', isSigningIn: true, isChecking: false },
      })
      lookLater()
    },
    cancelSignIn(): void {
      state.set({
        claude: { kind: 'signed-out', error: '', isSigningIn: false, isChecking: false },
      })
      lookLater()
    },
    stop(): void {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
