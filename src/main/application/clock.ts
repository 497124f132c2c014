/** Time for code whose rules depend on it. Its timers never keep the process alive. */
export interface Clock {
  now(): number
  /** Answers a function that cancels the work. */
  after(milliseconds: number, work: () => void): () => void
}

export const systemClock: Clock = {
  now: Date.now,
  after(milliseconds, work) {
    const timer = setTimeout(work, milliseconds)
    timer.unref()
    return () => clearTimeout(timer)
  },
}
