import DOMPurify from 'dompurify'
import { Marked } from 'marked'

/** Where an image of the text comes from; the image has no source until the page may show it. */
export const IMAGE_SOURCE = 'data-source'

function escaped(text: string): string {
  const names: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot' }
  return text.replace(/[&<>"]/g, (character) => `&${names[character]};`)
}

/** One that never ends is text. It is matched too, or each of thousands would read to the end. */
function withoutComments(text: string): string {
  return text.replace(/<!--[\s\S]*?(-->|$)/g, (comment, end) => (end ? '' : comment))
}

const marked = new Marked({
  gfm: true,
  renderer: {
    // HTML in a document is text like any other; its comments are for editors.
    html: ({ text }) => escaped(withoutComments(text)),
    checkbox: ({ checked }) => (checked ? '☑ ' : '☐ '),
    image: ({ href, text }) => `<img alt="${escaped(text)}" ${IMAGE_SOURCE}="${escaped(href)}">`,
  },
})

/** The head of settings many documents begin with would otherwise read as a heading. */
function withReadableHead(text: string): string {
  return text.replace(
    /^---\r?\n([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)/,
    (_, head) => `\`\`\`\`yaml\n${head}\n\`\`\`\`\n`,
  )
}

/** Beyond what lists and tables of short words need. */
const MOST_GROWTH = 20
const SHORT_HTML = 100_000

/**
 * Quotes nested thousands deep exhaust the parser, and one long address that thousands of links name
 * would exhaust the page. Such a text is shown as it was written.
 */
function markdownHtml(text: string): string {
  try {
    // Behind a byte order mark the first heading would be a line like any other.
    const html = marked.parse(withReadableHead(text.replace(/^\uFEFF/, '')), { async: false })
    if (html.length < SHORT_HTML + MOST_GROWTH * text.length) return html
  } catch {}
  return `<pre>${escaped(text)}</pre>`
}

/** Elements made of a Markdown text, safe to put into the page. */
export function markdownElements(text: string): DocumentFragment {
  const elements = DOMPurify.sanitize(markdownHtml(text), {
    RETURN_DOM_FRAGMENT: true,
    FORBID_TAGS: ['style', 'form', 'input', 'button'],
    FORBID_ATTR: ['style', 'id', 'class', 'src', 'srcset'],
  })
  if (!elements) return document.createDocumentFragment()
  for (const block of elements.querySelectorAll('pre')) block.classList.add('md-code')
  for (const list of elements.querySelectorAll('ul, ol')) list.classList.add('md-list')
  // The bullets stand where their lines begin.
  for (const block of elements.querySelectorAll<HTMLElement>('ul, ol, blockquote, table'))
    block.dir = 'auto'
  for (const area of elements.querySelectorAll('pre, table')) area.setAttribute('tabindex', '0')
  return elements
}
