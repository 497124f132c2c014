/** Whether new sessions in a folder outlive the app. */
export interface FolderPolicy {
  cloud: boolean
  /** Where such sessions run; "local" is this machine. */
  host: string
  /** The folder asked about; null when it was none. */
  root: string | null
  /** The folder whose own record decides, this one or one above it; null when none does. */
  sourceRoot: string | null
  updatedAt?: number
}

export interface FolderPolicyPatch {
  cloud?: boolean
  host?: string
}

/** A session that runs on in tmux, whether or not a page is attached to it. */
export interface TmuxWorkSession {
  /** The session's name in tmux. */
  name: string
  /** The terminal session id that it had, and will have when attached again. */
  sessionId: string
  cwd: string | null
  agentId: string | null
  surface: string | null
  label: string | null
  taskId: string | null
  /** What the session was started as, such as "claude" or "shell". */
  preset: string | null
}

export interface TerminalKillOptions {
  /**
   * For a pane that merely goes away: only the client of a persistent session ends, its work goes on
   * and can be attached again. A plain session ends in any case.
   */
  keepWork?: boolean
}
