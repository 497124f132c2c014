import { EditorView } from '@codemirror/view'

/** The editor's size, font, line numbers and current line. `EDITOR_PARTS_THEME` has its other parts. */
export const CODE_EDITOR_THEME = EditorView.theme(
  {
    '&': { height: '100%', fontSize: '12.5px', backgroundColor: 'transparent' },
    '.cm-scroller': {
      fontFamily: 'ui-monospace, SFMono-Regular, "SF Mono", Menlo, Consolas, monospace',
      lineHeight: '1.6',
    },
    '.cm-content': { padding: '12px 0' },
    '.cm-line': { paddingRight: '12px' },
    '.cm-line, .cm-line *': { unicodeBidi: 'normal' },
    '.cm-gutters': {
      backgroundColor: 'transparent',
      borderRight: '1px solid var(--border-subtle)',
    },
    '.cm-lineNumbers .cm-gutterElement': {
      minWidth: '32px',
      color: 'var(--text-faint)',
    },
    '.cm-activeLine, .cm-activeLineGutter': { backgroundColor: 'rgb(255 255 255 / 0.025)' },
  },
  { dark: true },
)
