/** At this many live terminals, new workers need an `override`: a screen and a machine bear no more. */
export const GRID_LIVE_HARD_CAP = 24

export interface WorkLaunchOptions {
  /** Whether the session outlives the app. The folder's policy decides when it isn't said. */
  persistent?: boolean
  /** What the session is called, also when it is found again after a restart. */
  gridLabel?: string
  /** The plan to carry out. One that a session works on already is refused as "already-launched". */
  planId?: string
}

export interface WorkSession {
  /** The terminal to attach to. */
  sessionId: string
  /** The same as `sessionId`. Agents name it in both fields when they report that they are done. */
  runId: string
  cwd: string
  /** The workspace whose notifications tell that the work has ended. */
  workspaceId: string
  /** The session runs in tmux and outlives the app. */
  persistent: boolean
}

/** `limit` and `length` come with "brief-too-long". */
interface WorkRefusal {
  ok: false
  error: string
  limit?: number
  length?: number
}

export type WorkLaunchResult = ({ ok: true } & WorkSession) | WorkRefusal

export interface WorkerSpawnOptions extends WorkLaunchOptions {
  /** Starts the session although the grid is full. */
  override?: boolean
}

/** The task that stands for a worker's brief. There is one also when its session didn't start. */
interface WorkerReceipt {
  taskId: string
  taskBackend: string
}

/** `live` and `reserved` come with "ceiling". */
export type WorkerSpawnResult =
  | ({ ok: true } & WorkSession & WorkerReceipt)
  | (WorkRefusal & Partial<WorkerReceipt> & { live?: number; reserved?: number })
