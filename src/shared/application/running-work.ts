/** A terminal or an agent that the operator is asked about before its tab closes. */
export interface RunningWork {
  name: string
  /** Lets the main process find out whether the work still runs, and whether it outlives its page. */
  sessionId?: string
}
