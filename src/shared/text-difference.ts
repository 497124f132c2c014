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

/** A space, or the punctuation before it, which is matched from its first sign alone. */
const WORD_END = /(\s|(?<!\p{P})\p{P}+(?=\s|$))/u

/** Characters. Comparing the words of a whole book takes seconds. */
const MOST_BY_WORDS = 20_000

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
  if (isExtendedBy(theirs, own)) return [own]
  if (isExtendedBy(own, theirs)) return [theirs]
  const merged = base.length > MOST_BY_WORDS ? null : mergeWords(base, theirs, own)
  return merged === null ? [theirs, own].filter(Boolean) : [merged]
}

/** Null when both changed the same words. */
function mergeWords(base: string, theirs: string, own: string): string | null {
  const [theirWords, baseWords, ownWords] = [theirs, base, own].map((text) => text.split(WORD_END))
  const parts = diff3Merge(theirWords!, baseWords!, ownWords!).map(({ ok, conflict }) => {
    if (ok) return ok.join('')
    if (conflict.o.length) return null
    // Where both add something, whole lines stand around what goes on in the same line.
    const additions = [conflict.a, conflict.b].map((words) => words.join(''))
    return additions.sort((a, b) => linePlace(a) - linePlace(b)).join('')
  })
  return parts.includes(null) ? null : parts.join('')
}

function linePlace(addition: string): number {
  return +addition.startsWith('\n') - +addition.endsWith('\n')
}

/** Whether words were added at the end. A longer word or number is another one. */
function isExtendedBy(text: string, longer: string): boolean {
  return longer.startsWith(text) && /^\p{P}*(\s|$)/u.test(longer.slice(text.length))
}

function isFirstHalf(text: string, index: number): boolean {
  const code = text.charCodeAt(index)
  return code >= 0xd800 && code < 0xdc00
}
