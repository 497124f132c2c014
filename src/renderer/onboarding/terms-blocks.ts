export type TermsBlock =
  | { kind: 'heading'; level: 1 | 2 | 3; text: string }
  | { kind: 'paragraph'; text: string }
  | { kind: 'list'; items: string[] }
  | { kind: 'table'; rows: string[][] }
  | { kind: 'rule' }

type TermsInline = { kind: 'text' | 'bold' | 'italic' | 'code'; text: string }

/** The small part of Markdown that the Terms use. It becomes elements, never markup. */
export function parseTermsBlocks(text: string): TermsBlock[] {
  const blocks: TermsBlock[] = []
  let open: Extract<TermsBlock, { kind: 'paragraph' | 'list' | 'table' }> | null = null

  function close(): void {
    // A table of one row is left out: it has a header and nothing else.
    if (open && !(open.kind === 'table' && open.rows.length < 2)) blocks.push(open)
    open = null
  }

  for (const rawLine of text.split('\n')) {
    const line = rawLine.trimEnd()
    const heading = /^(#{1,3}) (.*)$/.exec(line)
    if (line.startsWith('<!--') && line.endsWith('-->')) close()
    else if (heading) {
      close()
      const level = heading[1]!.length as 1 | 2 | 3
      blocks.push({ kind: 'heading', level, text: heading[2]! })
    } else if (line.startsWith('- ')) {
      if (open?.kind !== 'list') close()
      open ??= { kind: 'list', items: [] }
      if (open.kind === 'list') open.items.push(line.slice(2))
    } else if (line.startsWith('|') && line.includes('|', 1)) {
      if (open?.kind !== 'table') close()
      open ??= { kind: 'table', rows: [] }
      if (open.kind === 'table') open.rows.push(tableCells(line))
    } else if (line === '---') {
      close()
      blocks.push({ kind: 'rule' })
    } else if (line === '') close()
    else {
      if (open?.kind !== 'paragraph') close()
      if (open?.kind === 'paragraph') open.text += ` ${line}`
      else open = { kind: 'paragraph', text: line }
    }
  }
  close()
  return blocks
}

function tableCells(line: string): string[] {
  return line
    .slice(1)
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())
}

const MARKS = [
  ['**', 'bold'],
  ['`', 'code'],
  ['*', 'italic'],
] as const

export function parseTermsInline(text: string): TermsInline[] {
  const pieces: TermsInline[] = []
  let plain = ''

  function closePlain(): void {
    if (plain) pieces.push({ kind: 'text', text: plain })
    plain = ''
  }

  let at = 0
  while (at < text.length) {
    const [mark, kind] = MARKS.find(([candidate]) => text.startsWith(candidate, at)) ?? []
    const end = mark ? text.indexOf(mark, at + mark.length) : -1
    if (mark && kind && end >= 0) {
      closePlain()
      pieces.push({ kind, text: text.slice(at + mark.length, end) })
      at = end + mark.length
    } else {
      plain += mark ?? text[at]
      at += mark?.length ?? 1
    }
  }
  closePlain()
  return pieces
}
