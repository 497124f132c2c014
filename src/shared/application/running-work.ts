/** A terminal or an agent that the operator is asked about before its tab closes. */
export interface RunningWork {
  name: string
  /** By which the main process knows whether it runs, and whether it outlives its page. */
  sessionId?: string
}
