/** Reads an open file. The result counts only while `isCurrent` answers true. Never fails. */
type Read = (isCurrent: () => boolean) => Promise<void>

/**
 * The writes of an open file go one after the other, in the order they were asked for, and one read
 * after them all. No write waits for a read, which on a network drive may never end: what was under way
 * is read anew after the write, by `follow`.
 */
export function createFileQueue(follow: Read) {
  let lastWrite: Promise<unknown> = Promise.resolve()
  let writes = 0
  let current: symbol | null = null
  let next: Read | null = null

  async function readNext(): Promise<void> {
    if (writes > 0 || current || !next) return
    const own = Symbol('read')
    const read = next
    current = own
    next = null
    await read(() => current === own)
    if (current !== own) return
    current = null
    void readNext()
  }

  return {
    write<Result>(work: () => Promise<Result>): Promise<Result> {
      writes += 1
      if (current) next ??= follow
      current = null
      const turn = lastWrite.then(work)
      const end = () => {
        writes -= 1
        void readNext()
      }
      lastWrite = turn.then(end, end)
      return turn
    },
    /** Reads the file, in place of any other read that is under way or waits. */
    read(work: Read): void {
      current = null
      next = work
      void readNext()
    },
    /** Reads the file after a change. One read waits at most, which will see all changes until then. */
    follow(): void {
      next ??= follow
      void readNext()
    },
  }
}
