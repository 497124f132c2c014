/** As many terminals as one screen and one machine bear. */
export const GRID_LIVE_HARD_CAP = 24

export interface WorkLaunchOptions {
  /** Whether the session outlives the app. The folder's policy decides when it isn't said. */
  persistent?: boolean
  /** What the session is called, also when it is found again after a restart. */
  gridLabel?: string
  /** The plan that it carries out. One that is at work already is refused as "already-launched". */
  planId?: string
}

export interface WorkSession {
  /** The terminal to attach to. */
  sessionId: string
  /** The same id. The agent names it in both fields when it reports that it is done. */
  runId: string
  cwd: string
  /** Whose notifications tell of the end. */
  workspaceId: string
  /** It runs in tmux and outlives the app. */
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
