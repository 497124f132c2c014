/** The command that the makers of Claude Code give for installing it. */
export const CLAUDE_INSTALL_COMMAND = 'npm i -g @anthropic-ai/claude-code'

/** What the coding agent's own program says about its sign-in. */
export interface ClaudeAuthStatus {
  ok: boolean
  installed: boolean
  authenticated: boolean
  version?: string
  path?: string
  email?: string
  subscriptionType?: string
  apiProvider?: string
  /** The program is there but its answer could not be read. */
  statusUnavailable?: boolean
  error?: string
}

/** Whether the coding agent's program is there at all. */
export interface ReadinessResult {
  ok: boolean
  claudeOnPath: boolean
  claudeVersion?: string
}

export function isClaudeSignedIn(status: ClaudeAuthStatus | null): boolean {
  return !!status?.installed && status.authenticated
}

/** Leaves out "(Claude Code)", which `claude --version` adds: the text around it names the program. */
export function formatCliVersion(version: string | undefined): string {
  return (version ?? '').replace(/\s*\(claude code\)\s*$/i, '').trim()
}
