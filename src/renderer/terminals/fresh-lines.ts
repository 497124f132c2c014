import { without } from '../../shared/without.ts'

const SAYS_SOMETHING = /[\p{L}\p{N}]/u
/** Frames that programs draw around their text. Each run is tried once: a screen may hold nothing else. */
const FRAME = /^[\s│┃|]+|(?<![\s│┃|])[\s│┃|]+$/g

/**
 * Tells from one look at a screen to the next what is worth reading out. Programs draw lines again
 * and again, such as one that counts the seconds: while output goes on, only a line that two looks
 * have found alike is finished.
 */
export function createLineReader() {
  let heard: readonly string[] = []
  let last: readonly string[] = []

  /** `isTyping`: a line that only grew or shrank is what the operator types, and has heard. */
  return (screen: readonly string[], { isQuiet = true, isTyping = false } = {}): string[] => {
    const lines = screen.map((line) => line.replace(FRAME, '')).filter(Boolean)
    const finished = isQuiet ? lines : common(lines, last)
    const known = common(finished, heard)
    const isEdited = (line: string) =>
      isTyping && heard.some((other) => line.startsWith(other) || other.startsWith(line))
    const fresh = without(finished, known).filter(
      (line) => SAYS_SOMETHING.test(line) && !isEdited(line),
    )
    heard = finished
    last = lines
    return fresh
  }
}

/** The `lines` that `others` has too, each at most as often as there. */
function common(lines: readonly string[], others: readonly string[]): string[] {
  return without(lines, without(lines, others))
}
