import {
  autocompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
} from '@codemirror/autocomplete'
import {
  defaultKeymap,
  history,
  historyKeymap,
  indentWithTab,
  insertTab,
  isolateHistory,
} from '@codemirror/commands'
import {
  bracketMatching,
  indentOnInput,
  LanguageDescription,
  language as languageOf,
  syntaxHighlighting,
} from '@codemirror/language'
import { languages } from '@codemirror/language-data'
import { highlightSelectionMatches, search, searchKeymap } from '@codemirror/search'
import {
  Annotation,
  Compartment,
  EditorState,
  type Extension,
  Transaction,
} from '@codemirror/state'
import {
  type Command,
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
} from '@codemirror/view'
import { difference } from '../../shared/text-difference.ts'
import type { TextPlace } from '../workbench/dock.ts'
import { CODE_HIGHLIGHTING, EDITOR_PARTS_THEME } from './code-colours.ts'
import { CODE_EDITOR_THEME } from './code-editor-theme.ts'
import { LIST_ITEM, ownIndentation } from './indentation.ts'
import { LINES_IN_OWN_DIRECTION } from './line-direction.ts'
import { type LineEnding, lineEndingOf } from './line-endings.ts'
import { loadMarkdown } from './markdown-language.ts'

/** Completions read the whole text at each key: in a long one they come only when asked for. */
const LONG_TEXT = 100_000

/** A text with longer lines gets no colours: Chromium could take a second for each key. */
const LONG_LINE = 5000

const BYTE_ORDER_MARK = '\uFEFF'

/** Marks changes made by `setContent`, as from disk: they are no edits of the operator's. */
const fromOutside = Annotation.define<boolean>()

/**
 * Types a tab where a plain text may be a table: behind words, or below a line with tabs, since the
 * first cell may be empty. Anywhere else, as in a list item, Tab indents the line.
 */
const typeTab: Command = (view) => {
  const { state } = view
  const { head } = state.selection.main
  const { from, number } = state.doc.lineAt(head)
  const words = state.sliceDoc(from, head).trimStart()
  const isInCell = words
    ? !LIST_ITEM.test(words)
    : number > 1 && state.doc.line(number - 1).text.includes('\t')
  return !state.facet(languageOf) && isInCell && insertTab(view)
}

const EDITABLE: Extension = [
  highlightActiveLine(),
  highlightActiveLineGutter(),
  dropCursor(),
  closeBrackets(),
  indentOnInput(),
  keymap.of([
    ...closeBracketsKeymap,
    ...completionKeymap,
    ...defaultKeymap,
    ...historyKeymap,
    { key: 'Tab', run: typeTab },
    indentWithTab,
  ]),
]

/** Still focusable, so that it can be scrolled and searched by keys. */
const READ_ONLY: Extension = [
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  EditorView.contentAttributes.of({ tabindex: '0', 'aria-readonly': 'true' }),
]

function codeLanguageForFile(name: string): LanguageDescription | null {
  const lowered = name.toLowerCase().replace(/\.jsonl$/, '.json')
  return LanguageDescription.matchFilename(languages, lowered)
}

interface CodeEditorOptions {
  /** Tab and Escape belong to the dialog around it: no indenting by Tab, and no completions. */
  inDialog?: boolean
}

/** The code editor, drawn without React. Texts go in and come out with their own line endings. */
export function createCodeEditor(
  parent: HTMLElement,
  content: string,
  onChange: (text: string) => void,
  { inDialog = false }: CodeEditorOptions = {},
) {
  const access = new Compartment()
  const language = new Compartment()
  const lineBreaks = new Compartment()
  const label = new Compartment()
  const placeMark = new Compartment()
  const direction = new Compartment()
  const colours = new Compartment()
  let mark = byteOrderMarkOf(content)
  let ending = lineEndingOf(content)
  let text = content
  let wantedLanguage: LanguageDescription | null = null

  const state = EditorState.create({
    doc: toLines(content, ending),
    extensions: [
      lineBreaks.of(separator(ending)),
      lineNumbers(),
      highlightSpecialChars(),
      drawSelection(),
      bracketMatching(),
      // Not in `EDITABLE`, or each look at the preview would cost their state, such as the undo steps.
      history(),
      inDialog
        ? []
        : autocompletion({
            maxRenderedOptions: 30,
            activateOnTyping: content.length < LONG_TEXT,
            // Enter takes the first offer: after "hi" that must not be "while".
            filterStrict: true,
          }),
      highlightSelectionMatches(),
      search({ top: true }),
      keymap.of(searchKeymap),
      EditorState.tabSize.of(2),
      ownIndentation(
        (change) => change.annotation(fromOutside) === true || change.isUserEvent('input.paste'),
      ),
      EditorView.lineWrapping,
      EditorView.clipboardInputFilter.of((pasted) => pasted.replace(/\r\n?/g, '\n')),
      access.of(READ_ONLY),
      language.of([]),
      label.of([]),
      placeMark.of([]),
      direction.of([]),
      colours.of([]),
      CODE_EDITOR_THEME,
      EDITOR_PARTS_THEME,
      EditorView.updateListener.of(({ docChanged, transactions, state: { doc } }) => {
        if (!docChanged || transactions.some((change) => change.annotation(fromOutside))) return
        text = mark + doc.sliceString(0, doc.length, ending === 'mixed' ? '\n' : ending)
        onChange(text)
      }),
    ],
  })
  const view = new EditorView({ state, parent })
  view.setTabFocusMode(inDialog)

  return {
    focus: () => view.focus(),
    destroy: () => view.destroy(),
    /** A torn-out tab lives in another window's document. */
    followDocument(): void {
      if (view.root !== parent.ownerDocument) view.setRoot(parent.ownerDocument)
    },
    setEditable: (editable: boolean) =>
      view.dispatch({ effects: access.reconfigure(editable ? EDITABLE : READ_ONLY) }),
    /** Marks the line too, since a text that is only read has no cursor. */
    showPlace({ line, column }: TextPlace): void {
      const { doc } = view.state
      const { from, to } = doc.line(Math.min(Math.max(line, 1), doc.lines))
      const position = Math.min(to, from + Math.max(0, (column ?? 1) - 1))
      view.dispatch({
        selection: { anchor: position },
        effects: [
          placeMark.reconfigure([highlightActiveLine(), highlightActiveLineGutter()]),
          EditorView.scrollIntoView(position, { y: 'center' }),
        ],
      })
    },
    async setFileName(name: string): Promise<void> {
      const attributes = EditorView.contentAttributes.of({ 'aria-label': name })
      view.dispatch({ effects: label.reconfigure(attributes) })
      const wanted = codeLanguageForFile(name)
      wantedLanguage = wanted
      const isProse = !wanted || wanted.name === 'Markdown'
      view.dispatch({ effects: direction.reconfigure(isProse ? LINES_IN_OWN_DIRECTION : []) })
      const isLong = [...view.state.doc.iterLines()].some(({ length }) => length > LONG_LINE)
      const highlighting = isLong ? [] : syntaxHighlighting(CODE_HIGHLIGHTING)
      view.dispatch({ effects: colours.reconfigure(highlighting) })
      const loading = wanted?.name === 'Markdown' ? loadMarkdown() : wanted?.load()
      const support = (await loading?.catch(() => [])) ?? []
      if (wantedLanguage === wanted) view.dispatch({ effects: language.reconfigure(support) })
    },
    /**
     * Changes only what differs, so that the cursor and the place in the text stay. With
     * `replacesEdits`, undo brings back the edits that this discards.
     */
    setContent(next: string, replacesEdits = false): void {
      if (next === text) return
      text = next
      mark = byteOrderMarkOf(next)
      ending = lineEndingOf(next)
      view.dispatch({ effects: lineBreaks.reconfigure(separator(ending)) })
      const before = view.state.doc.toString()
      const change = difference(before, toLines(next, ending))
      view.dispatch({
        changes: { ...change, insert: view.state.toText(change.insert) },
        annotations: [
          fromOutside.of(true),
          Transaction.addToHistory.of(replacesEdits),
          isolateHistory.of('full'),
        ],
      })
    },
  }
}

/** A text of mixed endings is cut at line feeds only; what else ends a line stays in the line. */
function separator(ending: LineEnding): Extension {
  return ending === 'mixed' ? EditorState.lineSeparator.of('\n') : []
}

/** Kept aside: in the text it would count as a space that indents the first line. */
function byteOrderMarkOf(text: string): string {
  return text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
}

function toLines(content: string, ending: LineEnding): string {
  const text = content.slice(byteOrderMarkOf(content).length)
  return ending === 'mixed' || ending === '\n' ? text : text.replaceAll(ending, '\n')
}
