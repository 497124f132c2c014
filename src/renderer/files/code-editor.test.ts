// @vitest-environment happy-dom
import { indentLess, indentMore, insertNewlineAndIndent, undo } from '@codemirror/commands'
import { EditorView, runScopeHandlers } from '@codemirror/view'
import { expect, test, vi } from 'vitest'
import { createCodeEditor } from './code-editor.ts'

// The editor reads code for some milliseconds at a time: on a busy machine it would not get far.
vi.useFakeTimers({ toFake: ['Date'] })

/** Does each with the cursor at the end of the text. */
async function edit(
  name: string,
  content: string,
  ...steps: (string | ((view: EditorView) => boolean))[]
): Promise<string> {
  const parent = document.createElement('div')
  let text = content
  const editor = createCodeEditor(parent, content, (next) => {
    text = next
  })
  await editor.setFileName(name)
  editor.setEditable(true)
  const view = EditorView.findFromDOM(parent)!
  view.dispatch({ selection: { anchor: view.state.doc.length } })
  for (const step of steps) {
    if (typeof step === 'function') step(view)
    else view.dispatch(view.state.replaceSelection(step), { userEvent: 'input.type' })
  }
  editor.destroy()
  return text
}

const enter = insertNewlineAndIndent
const tab = (view: EditorView) =>
  runScopeHandlers(view, new KeyboardEvent('keydown', { key: 'Tab' }), 'editor')

test.each([
  ['a.js', 'if (a) {\n\tb()\n}\nif (c) {', [enter, 'd()'], '\n\td()'],
  ['a.js', 'if (a) {\n    b()\n}\nif (c) {', [enter, 'd()', enter, '}'], '\n    d()\n}'],
  ['a.js', 'if (a) {\n    b()\n}\nc()', [indentMore, indentMore, indentLess], null],
  ['a.txt', 'one\n    two\n    three\n\tfour', [enter, 'five'], '\n\tfive'],
  ['a.csv', '\uFEFFname;sum', [enter, 'Tee;4'], '\nTee;4'],
  ['a.csv', '\uFEFFname;sum\r\nBrot;3', [enter, 'Tee;4'], '\r\nTee;4'],
  ['a.csv', '\uFEFFname;sum', [enter, undo], ''],
  ['a.txt', 'name\tsum', [enter, tab, '4', tab, '5'], '\n\t4\t5'],
  ['a.txt', 'Buy:\n- tea', [enter, '- green', tab], '\n  - green'],
  ['a.yaml', 'port: 80\t# web\njobs:', [enter, tab, '- a'], '\n  - a'],
  ['a.js', 'if (a) {\n    b()\n}\nc()', [tab], null],
])('%s of %j grows in its own way', async (name, content, steps, added) => {
  const expected = added === null ? content.replace('\nc()', '\n    c()') : content + added
  expect(await edit(name, content, ...steps)).toBe(expected)
})

test('a long line costs its text the colours alone: Tab indents as before', async () => {
  const text = await edit('a.md', `${'a '.repeat(3000)}\n\n- b`, enter, '- c', tab)
  expect(text.slice(-10)).toBe('\n- b\n  - c')
})
