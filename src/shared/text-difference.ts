export interface TextDifference {
  from: number
  to: number
  insert: string
}

/** Engines compare slices many times faster than a loop compares characters. */
const BLOCK = 4096

/** The one stretch that turns a text into another. It never parts the halves of a character. */
export function difference(before: string, after: string): TextDifference {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (
    start + BLOCK <= shorter &&
    before.slice(start, start + BLOCK) === after.slice(start, start + BLOCK)
  ) {
    start += BLOCK
  }
  while (start < shorter && before.charCodeAt(start) === after.charCodeAt(start)) start += 1
  if (isFirstHalf(before, start - 1)) start -= 1

  const most = shorter - start
  const [beforeEnd, afterEnd] = [before.length, after.length]
  let same = 0
  while (
    same + BLOCK <= most &&
    before.slice(beforeEnd - same - BLOCK, beforeEnd - same) ===
      after.slice(afterEnd - same - BLOCK, afterEnd - same)
  ) {
    same += BLOCK
  }
  while (
    same < most &&
    before.charCodeAt(beforeEnd - same - 1) === after.charCodeAt(afterEnd - same - 1)
  ) {
    same += 1
  }
  if (
    same > 0 &&
    (isFirstHalf(before, beforeEnd - same - 1) || isFirstHalf(after, afterEnd - same - 1))
  ) {
    same -= 1
  }
  return { from: start, to: beforeEnd - same, insert: after.slice(start, afterEnd - same) }
}

export function applyDifference(text: string, { from, to, insert }: TextDifference): string {
  return text.slice(0, from) + insert + text.slice(to)
}

/** What two made of one text. Lines that both changed stand there in both versions. */
export function mergeTexts(base: string, theirs: string, own: string): string {
  if (theirs === base || theirs === own) return own
  if (own === base) return theirs
  const [a, b] = [difference(base, theirs), difference(base, own)]
  if (a.to < b.from) return applyDifference(applyDifference(base, b), a)
  if (b.to < a.from) return applyDifference(applyDifference(base, a), b)
  const start = Math.min(a.from, b.from)
  const from = start === 0 ? 0 : base.lastIndexOf('\n', start - 1) + 1
  const end = base.indexOf('\n', Math.max(a.to, b.to))
  const to = end < 0 ? base.length : end
  const versions = [a, b].map(
    (change) => base.slice(from, change.from) + change.insert + base.slice(change.to, to),
  )
  return base.slice(0, from) + versions.filter(Boolean).join('\n') + base.slice(to)
}

function isFirstHalf(text: string, index: number): boolean {
  const code = text.charCodeAt(index)
  return code >= 0xd800 && code < 0xdc00
}
