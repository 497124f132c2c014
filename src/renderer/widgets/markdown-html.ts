import { Marked } from 'marked'
import { IMAGE_SOURCE } from './parsed-text.ts'

function escaped(text: string): string {
  const names: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot' }
  return text.replace(/[&<>"]/g, (character) => `&${names[character]};`)
}

/** An unclosed comment stays as text. It is matched too, or each of thousands would read to the end. */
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

/** Makes the YAML front matter of a document a code block: it would read as a heading. */
function withReadableHead(text: string): string {
  return text.replace(
    /^---\r?\n([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)/,
    (_, head) => `\`\`\`\`yaml\n${head}\n\`\`\`\`\n`,
  )
}

export function markdownHtml(text: string): string {
  // Behind a byte order mark the first heading would be a line like any other.
  return marked.parse(withReadableHead(text.replace(/^\uFEFF/, '')), { async: false })
}
