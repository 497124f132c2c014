/** What is known of a session when it starts, such as its agent. Its transcript says so too. */
export interface TerminalSessionContext {
  surface?: string
  agent?: string
  client?: string
  title?: string
  source?: string
  taskId?: string
  gridLabel?: string
}

export interface TerminalCreateOptions {
  /** Overrides the folder's policy. */
  persistent?: boolean
}

export interface TerminalCreateResult {
  id: string
  cwd: string
  shell: string
  /** The session runs inside tmux and outlives the app. */
  persistent: boolean
}

/** Data and exit of one session share one numbering, from 1. */
export type TerminalEvent =
  { seq: number; kind: 'data'; data: string } | { seq: number; kind: 'exit'; exitCode: number }

export interface TerminalDataPush {
  id: string
  data: string
  seq: number
}

export interface TerminalExitPush {
  id: string
  exitCode: number
  seq: number
}

export interface TerminalReplay {
  ok: boolean
  /** Oldest first; what the page may also have received live carries the same numbers. */
  events: TerminalEvent[]
  throughSeq: number
  /** Early output was dropped to keep within the ledger's size. */
  truncated: boolean
  error?: 'not-found' | 'not-owner'
}

export interface TerminalKillResult {
  ok: boolean
  error?: 'not-owner'
}

export interface TerminalSnapshot {
  sessionId: string
  data: string
  active: boolean
}

export type TerminalRestoredSnapshot = { ok: true; data: string; savedAt: number } | { ok: false }

export interface TerminalAttachment {
  name: string
  type?: string
  mime?: string
  data: number[] | Uint8Array
}

export interface SavedTerminalAttachment {
  path: string
  name: string
  size: number
  mime: string
}

export interface SessionFilter {
  agent?: string
  surface?: string
}

/** One saved transcript. */
export interface SessionMeta {
  file: string
  path: string
  id: string
  title: string
  agent: string
  client: string
  surface: string
  source: string
  started: string
  ended: string
  exit: string
  truncated: boolean
}

/** One running terminal session. */
export interface LiveSessionRow {
  id: string
  agent: string
  surface: string
  client: string
  title: string
  source: string
  cwd: string
  /** ISO time; empty when the session isn't captured. */
  startedAt: string
  /** When it last printed something that shows work, in ms. */
  lastDataAt: number | null
  persistent: boolean
}
