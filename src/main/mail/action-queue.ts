interface Waiting {
  threadId: string
  start: () => Promise<unknown>
}

/** How many mail actions run at once: each is a process that reads and writes the mailbox. */
const MOST_AT_ONCE = 4

/**
 * Runs mail actions, each a program, a few at a time. Those for one thread keep their order, or the
 * first of two quick key presses could be carried out last.
 */
export function createActionQueue() {
  const waiting: Waiting[] = []
  const running = new Set<string>()

  function startNext(): void {
    while (running.size < MOST_AT_ONCE) {
      const index = waiting.findIndex(({ threadId }) => !running.has(threadId))
      const [next] = index < 0 ? [] : waiting.splice(index, 1)
      if (!next) return
      running.add(next.threadId)
      void next.start().finally(() => {
        running.delete(next.threadId)
        startNext()
      })
    }
  }

  return <Result>(threadId: string, run: () => Promise<Result>): Promise<Result> =>
    new Promise((resolve, reject) => {
      waiting.push({ threadId, start: () => run().then(resolve, reject) })
      startNext()
    })
}
