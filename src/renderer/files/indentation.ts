import { indentUnit } from '@codemirror/language'
import { type EditorState, type Extension, StateField, type Transaction } from '@codemirror/state'

/** How a text indents: most of its lines, and those that begin with spaces. */
interface Indentation {
  most: string
  spaces: string
}

/** Characters. What follows is taken to be indented alike. */
const MOST_READ = 20_000
/** Of a limited length: the search for the end of each unclosed comment would read the whole text. */
const COMMENTS = /^[ \t]*(?:\/\*[\s\S]{0,2000}?\*\/|<!--[\s\S]{0,2000}?-->)/gm
export const LIST_ITEM = /^(?:[-*+]|\d+[.)])[ \t]+/
const WIDTHS = [2, 3, 4, 8]

/**
 * Each line votes for how much deeper it stands than the one that holds it. So the lines of a block
 * outvote those aligned to a bracket, and what stands below the text of a list item says nothing.
 */
export function indentationOf(text: string): Indentation {
  const votes = new Map<number, number>()
  let tabbed = 0
  let spaced = 0
  const around = [{ indent: 0, textAt: 0 }]
  const code = text.slice(0, MOST_READ).replace(COMMENTS, '')
  for (const line of code.split(/\r\n?|\n/)) {
    const words = line.trimStart()
    if (!words) continue
    if (line.startsWith('\t')) tabbed += 1
    if (line.startsWith('\t') || /^ +\t/.test(line)) continue
    const indent = line.length - words.length
    if (indent > 1) spaced += 1
    while (around.length > 1 && around.at(-1)!.indent >= indent) around.pop()
    const holder = around.at(-1)!
    const marker = LIST_ITEM.exec(words)?.[0].length ?? 0
    if (indent > holder.indent && (marker > 0 || indent !== holder.textAt)) {
      const width = indent - holder.indent
      votes.set(width, (votes.get(width) ?? 0) + 1)
    }
    around.push({ indent, textAt: marker > 0 ? indent + marker : -1 })
  }
  const votesFor = (width: number) => votes.get(width) ?? 0
  const width = WIDTHS.reduce((best, next) => (votesFor(next) > votesFor(best) ? next : best))
  const spaces = ' '.repeat(width)
  return { most: tabbed > spaced ? '\t' : spaces, spaces }
}

/**
 * Indents as the text did when it was loaded or last pasted into. What is typed doesn't count, or a
 * line that is moved two levels in would make each level twice as deep.
 */
export function ownIndentation(isWhole: (transaction: Transaction) => boolean): Extension {
  const read = ({ doc }: Pick<EditorState, 'doc'>) => indentationOf(doc.sliceString(0, MOST_READ))
  const indentation = StateField.define({
    create: read,
    update: (value, change) =>
      change.docChanged && isWhole(change) ? read({ doc: change.newDoc }) : value,
  })
  /** Where a text has both tabs and spaces, a line keeps the kind that it begins with. */
  const unit = indentUnit.compute([indentation, 'doc', 'selection'], (state) => {
    const { most, spaces } = state.field(indentation)
    const { from } = state.doc.lineAt(state.selection.main.head)
    const start = state.sliceDoc(from, from + 2)
    if (start.startsWith('\t')) return '\t'
    return start === '  ' ? spaces : most
  })
  return [indentation, unit]
}
