import { markdownBlocks } from './markdown-blocks.ts'
import { markdownHtml } from './markdown-html.ts'
import type { MarkdownText, ParsedText } from './parsed-text.ts'

/** More HTML elements would hold up the page for seconds. A text of 900 KB seldom has as many. */
const MOST_ELEMENTS = 20_000
/** Characters of one paragraph or code block: the browser lays these out as a whole. */
const LONGEST_PART = 200_000

/**
 * Null when the text is too much for the parser, such as quotes nested thousands deep, or its HTML is
 * too much for the page.
 */
export function parseMarkdown({ text, shown }: MarkdownText): ParsedText | null {
  try {
    const texts = shown ? markdownBlocks(text.replace(/\r\n?/g, '\n'), shown) : [text]
    const changed = texts.findIndex((block, at) => block !== shown?.[at])
    const kept = changed < 0 ? texts.length : changed
    const blocks = texts.slice(kept).map((block) => ({ text: block, html: markdownHtml(block) }))
    return isTooMuch(blocks.map(({ html }) => html).join(''), text) ? null : { kept, blocks }
  } catch {
    return null
  }
}

/** More HTML for each character of the text than lists and tables of short words need. */
const MOST_GROWTH = 20
const SHORT_HTML = 100_000

/** Also finds HTML that outgrows its text: thousands of links may name one long address. */
function isTooMuch(html: string, text: string): boolean {
  if (html.length > SHORT_HTML + MOST_GROWTH * text.length) return true
  const parts = html.split(/<[a-z][^>]*/, MOST_ELEMENTS + 2)
  return parts.length > MOST_ELEMENTS + 1 || parts.some(({ length }) => length > LONGEST_PART)
}
