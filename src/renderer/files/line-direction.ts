import { type Extension, RangeSetBuilder } from '@codemirror/state'
import { Decoration, type DecorationSet, EditorView, ViewPlugin } from '@codemirror/view'

const OWN_DIRECTION = Decoration.line({ attributes: { dir: 'auto' } })

function decorate({ state, visibleRanges }: EditorView): DecorationSet {
  const lines = new RangeSetBuilder<Decoration>()
  let next = 0
  for (const { from, to } of visibleRanges) {
    for (let at = Math.max(from, next); at <= to; at = next) {
      const line = state.doc.lineAt(at)
      lines.add(line.from, line.from, OWN_DIRECTION)
      next = line.to + 1
    }
  }
  return lines.finish()
}

/** For prose: each line runs the way its first letter tells. In code, brackets would change places. */
export const LINES_IN_OWN_DIRECTION: Extension = [
  EditorView.perLineTextDirection.of(true),
  ViewPlugin.define(
    (view) => ({
      decorations: decorate(view),
      update({ docChanged, viewportChanged, view }) {
        if (docChanged || viewportChanged) this.decorations = decorate(view)
      },
    }),
    { decorations: ({ decorations }) => decorations },
  ),
]
