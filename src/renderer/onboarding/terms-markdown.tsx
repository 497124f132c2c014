import type { ReactNode } from 'react'
import { parseTermsBlocks, parseTermsInline, type TermsBlock } from './terms-blocks.ts'

const INLINE_ELEMENTS = { bold: 'strong', italic: 'em', code: 'code' } as const

export function renderTermsMarkdownBlocks(text: string): ReactNode[] {
  return parseTermsBlocks(text).map((block, index) => renderBlock(block, `block-${index}`))
}

function renderTermsInlineMarkdown(text: string, keyPrefix: string): ReactNode[] {
  return parseTermsInline(text).map((piece, index) => {
    if (piece.kind === 'text') return piece.text
    const Element = INLINE_ELEMENTS[piece.kind]
    // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes its order.
    return <Element key={`${keyPrefix}-${index}`}>{piece.text}</Element>
  })
}

function renderBlock(block: TermsBlock, key: string): ReactNode {
  switch (block.kind) {
    case 'heading': {
      const Heading = `h${block.level}` as const
      return <Heading key={key}>{renderTermsInlineMarkdown(block.text, key)}</Heading>
    }
    case 'paragraph':
      return <p key={key}>{renderTermsInlineMarkdown(block.text, key)}</p>
    case 'rule':
      return <hr key={key} />
    case 'list':
      return (
        <ul key={key}>
          {block.items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes its order.
            <li key={index}>{renderTermsInlineMarkdown(item, `${key}-${index}`)}</li>
          ))}
        </ul>
      )
    case 'table':
      return renderTable(block.rows, key)
  }
}

function renderTable([header, , ...body]: string[][], key: string): ReactNode {
  const cells = (row: string[], Cell: 'th' | 'td', rowKey: string) =>
    row.map((cell, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes its order.
      <Cell key={index}>{renderTermsInlineMarkdown(cell, `${rowKey}-${index}`)}</Cell>
    ))
  return (
    <table key={key}>
      <thead>
        <tr>{cells(header!, 'th', key)}</tr>
      </thead>
      <tbody>
        {body.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes its order.
          <tr key={index}>{cells(row, 'td', `${key}-${index}`)}</tr>
        ))}
      </tbody>
    </table>
  )
}
