import DOMPurify from 'dompurify'

/** Elements of the HTML that a Markdown text became, safe to put into the page. */
export function markdownElements(html: string): DocumentFragment {
  const elements = DOMPurify.sanitize(html, {
    RETURN_DOM_FRAGMENT: true,
    FORBID_TAGS: ['style', 'form', 'input', 'button'],
    FORBID_ATTR: ['style', 'id', 'class', 'src', 'srcset'],
  })
  if (!elements) return document.createDocumentFragment()
  for (const block of elements.querySelectorAll('pre')) block.classList.add('md-code')
  for (const list of elements.querySelectorAll('ul, ol')) list.classList.add('md-list')
  // Bullets stand where their lines begin: at the right in Hebrew and Arabic.
  for (const block of elements.querySelectorAll<HTMLElement>('ul, ol, blockquote, table'))
    block.dir = 'auto'
  for (const area of elements.querySelectorAll('pre, table')) area.setAttribute('tabindex', '0')
  return elements
}
