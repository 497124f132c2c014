import { frontMatterOf } from '../../../shared/security/front-matter.ts'

/** The canon with another date of its last review; null when it has no line for that. */
export function stampLastReviewed(canon: string, date: string): string | null {
  const block = frontMatterOf(canon)
  const line = /^last_reviewed:([ \t]*)[^\r\n]*/m
  if (!block || !line.test(block)) return null
  const stamped = block.replace(line, (_line, blanks) => `last_reviewed:${blanks || ' '}${date}`)
  return stamped + canon.slice(block.length)
}

/**
 * Finds `query` in a text, whatever the case of its letters; null when the text doesn't hold it. The
 * page shows rules without their Markdown marks, so those may stand anywhere between the letters.
 */
export function splitAtFirstMatch(
  text: string,
  query: string,
): { before: string; hit: string; after: string } | null {
  const letters = [...query.trim()].map((letter) => letter.replace(/[.*+?^${}()|[\]\\/]/, '\\$&'))
  if (letters.length === 0) return null
  const match = new RegExp(letters.join('(?:\\*\\*|`)*'), 'i').exec(text)
  if (!match) return null
  const [hit] = match
  const end = match.index + hit.length
  return { before: text.slice(0, match.index), hit, after: text.slice(end) }
}
