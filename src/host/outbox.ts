/** Chromium takes many small texts several times faster than one large, and ends at 100 MB. */
const PIECE_SIZE = 64 * 1024
/** More unread text than this only makes the page's replies wait behind it. */
const MAX_UNREAD = 4 * 1024 * 1024

/** Calls the page's receiver with these arguments, given as program text. */
type Deliver = (args: string) => Promise<unknown>

export interface Outbox {
  /** Characters that still wait here. */
  readonly size: number
  /** Takes the JSON of one message. */
  put(text: string): void
  /** Called once the page has a receiver: what has waited is delivered. */
  open(deliver: Deliver): void
}

/** What is on its way to one document: in order, in pieces, and no more at once than it can read. */
export function createOutbox(): Outbox {
  const texts: string[] = []
  let deliver: Deliver | undefined
  let size = 0
  let unread = 0
  /** How much of the first text has gone. */
  let position = 0
  let isFlushing = false

  function flush() {
    isFlushing = false
    let done = 0
    while (deliver && done < texts.length && unread < MAX_UNREAD) {
      if (goesWhole(texts[done]!)) {
        const first = done
        let length = 0
        while (done < texts.length && length < PIECE_SIZE && goesWhole(texts[done]!))
          length += texts[done++]!.length
        send(deliver, `[${texts.slice(first, done).join()}]`, length)
      } else {
        const text = texts[done]!
        const piece = text.slice(position, position + PIECE_SIZE)
        position += piece.length
        const isLast = position === text.length
        send(deliver, `${JSON.stringify(piece)},${isLast}`, piece.length)
        if (isLast) {
          done += 1
          position = 0
        }
      }
    }
    texts.splice(0, done)
  }

  function send(target: Deliver, args: string, length: number) {
    size -= length
    unread += length
    target(args).then(
      () => {
        unread -= length
        if (texts.length > 0) flush()
      },
      () => {
        // The document was replaced meanwhile, and with it everyone who waited.
      },
    )
  }

  return {
    get size() {
      return size
    },
    put(text) {
      texts.push(text)
      size += text.length
      if (isFlushing) return
      isFlushing = true
      // What one turn of the event loop sends travels together.
      queueMicrotask(flush)
    },
    open(target) {
      deliver = target
      flush()
    },
  }
}

/** JSON is valid program text, except that this one key would set a prototype. */
const goesWhole = (text: string) => text.length <= PIECE_SIZE && !text.includes('"__proto__"')
