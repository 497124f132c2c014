import { diff3Merge } from 'node-diff3'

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

/**
 * What two made of one text: what they share once, and what each has written. Lines whose same words
 * both changed stand there in both versions.
 */
export function mergeTexts(base: string, theirs: string, own: string): string {
  if (theirs === base) return own
  if (own === base) return theirs
  const [theirLines, baseLines, ownLines] = [theirs, base, own].map((text) => text.split('\n'))
  return diff3Merge(theirLines!, baseLines!, ownLines!)
    .flatMap(({ ok, conflict }) => ok ?? mergeLines(conflict.o, conflict.a, conflict.b))
    .join('\n')
}

function mergeLines(baseLines: string[], theirLines: string[], ownLines: string[]): string[] {
  const { length } = baseLines
  if (length > 1 && theirLines.length === length && ownLines.length === length) {
    return baseLines.map((line, at) => mergeTexts(line, theirLines[at]!, ownLines[at]!))
  }
  const base = baseLines.join('\n')
  const theirs = theirLines.join('\n')
  const own = ownLines.join('\n')
  const [a, b] = [difference(base, theirs), difference(base, own)]
  if (a.to < b.from) return [applyDifference(applyDifference(base, b), a)]
  if (b.to < a.from) return [applyDifference(applyDifference(base, a), b)]
  if (goesOn(theirs, own)) return [own]
  if (goesOn(own, theirs)) return [theirs]
  if (base && goesOn(base, theirs) && goesOn(base, own)) {
    const additions = [theirs, own].map((text) => text.slice(base.length))
    // What goes on in the same line comes before new lines.
    const [first, second] = additions.sort((x, y) => +x.includes('\n') - +y.includes('\n'))
    if (second!.startsWith('\n') || !first!.includes('\n')) return [base + first + second]
  }
  return [theirs, own].filter(Boolean)
}

/** Whether words were added at the end. A longer word or number is another one. */
function goesOn(text: string, longer: string): boolean {
  return longer.startsWith(text) && /^\p{P}*(\s|$)/u.test(longer.slice(text.length))
}

function isFirstHalf(text: string, index: number): boolean {
  const code = text.charCodeAt(index)
  return code >= 0xd800 && code < 0xdc00
}
