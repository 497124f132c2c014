import { markdownElements } from './markdown-elements.ts'
import { IMAGE_SOURCE, type ParsedText } from './parsed-text.ts'

export interface DrawnBlock {
  text: string
  nodes: readonly ChildNode[]
}

/** Shows a text in an element that shows `before`, and changes only what differs. */
export function drawMarkdown(
  element: Element,
  { kept, blocks }: ParsedText,
  before: readonly DrawnBlock[],
): readonly DrawnBlock[] {
  const former = before.slice(kept).flatMap(({ nodes }) => nodes)
  const drawn = blocks.map(({ text, html }) => ({
    text,
    nodes: [...readOnlyElements(html).childNodes],
  }))
  const [grown] = former
  const [next] = drawn[0]?.nodes ?? []
  if (grown && next && isSameKind(grown, next)) {
    // The element of a code block or table that grows stays: a reader may have scrolled it.
    grown.replaceChildren(...next.childNodes)
    drawn[0]!.nodes[0] = grown
    former.shift()
  }
  for (const node of former) node.remove()
  element.append(...drawn.flatMap(({ nodes }) => nodes).filter((node) => node !== grown))
  return [...before.slice(0, kept), ...drawn]
}

function isSameKind(one: ChildNode, other: ChildNode): one is HTMLElement {
  return one instanceof HTMLElement && one.cloneNode().isEqualNode(other.cloneNode())
}

/** Links lead nowhere and images load nothing: both only say where they would. */
function readOnlyElements(html: string): DocumentFragment {
  const elements = markdownElements(html)
  for (const link of elements.querySelectorAll('a, img')) {
    const address = link.getAttribute('href') ?? link.getAttribute(IMAGE_SOURCE) ?? ''
    const name = document.createElement('u')
    name.title = address
    name.append(...(link.matches('img') ? [link.getAttribute('alt') || address] : link.childNodes))
    link.replaceWith(name)
  }
  return elements
}
