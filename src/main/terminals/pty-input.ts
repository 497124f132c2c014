import { write } from 'node:fs'

const LONGEST_WAIT_MS = 32

/**
 * Hands input to a terminal in order. Its buffer holds 4 KB, and a program may leave a long paste
 * unread for minutes: tries grow rare meanwhile instead of keeping the processor busy.
 */
export function createPtyInput(descriptor: number) {
  let queue: Buffer[] = []
  let wait = 0

  function writeNext(): void {
    const bytes = queue[0]
    if (!bytes) return
    write(descriptor, bytes, (error, written) => {
      if (queue[0] !== bytes) return
      if (error && error.code !== 'EAGAIN') {
        queue = []
        return
      }
      wait = error ? Math.min(LONGEST_WAIT_MS, wait * 2 + 1) : 0
      if (written === bytes.length) queue.shift()
      else if (written > 0) queue[0] = bytes.subarray(written)
      if (wait > 0) setTimeout(writeNext, wait)
      else writeNext()
    })
  }

  return {
    write(data: string | Buffer): void {
      if (data.length === 0) return
      queue.push(Buffer.from(data as string))
      if (queue.length === 1) writeNext()
    },
    /** Must be called before the descriptor is closed: its number will be given to other files. */
    dispose(): void {
      queue = []
    },
  }
}
