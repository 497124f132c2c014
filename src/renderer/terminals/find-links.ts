import { SPACED_LETTERS } from '../../shared/spaced-letters.ts'

interface TerminalLink {
  text: string
  start: number
  /** Exclusive. */
  end: number
}

// A path starts where a word starts: `package.json` is a name, not the path `.json`.
const IN_NAME = `${SPACED_LETTERS}\\d_.@+\\-`
const PATH_START = `(?<![${IN_NAME}])`
const NO_QUOTES = '[^\\s<>"\'`]+'
const TERMINAL_LINK_PATTERN = new RegExp(
  [
    `https?://${NO_QUOTES}`,
    `file://${NO_QUOTES}`,
    `${PATH_START}(?:~|\\.\\.?|/)${NO_QUOTES}`,
    `${PATH_START}(?:[${IN_NAME}]+/)+[${IN_NAME}/:]+`,
  ].join('|'),
  'gu',
)

function trimTerminalLink(text: string, start: number): TerminalLink | null {
  const leading = text.match(/^["'`<([{]*/)![0].length
  const trimmed = text.slice(leading).replace(/(?<![>"'`.,;)\]}])[>"'`.,;)\]}]+$/, '')
  if (trimmed.length < 2) return null
  return { text: trimmed, start: start + leading, end: start + leading + trimmed.length }
}

export function findTerminalLinks(line: string): TerminalLink[] {
  return [...line.matchAll(TERMINAL_LINK_PATTERN)].flatMap(
    (match) => trimTerminalLink(match[0], match.index) ?? [],
  )
}
