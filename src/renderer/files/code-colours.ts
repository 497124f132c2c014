import { HighlightStyle } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

export const CODE_HIGHLIGHTING = HighlightStyle.define([
  {
    tag: [tags.keyword, tags.operatorKeyword, tags.modifier, tags.self],
    color: 'var(--persona-ilvo)',
  },
  { tag: [tags.string, tags.special(tags.string), tags.regexp], color: 'var(--good)' },
  { tag: [tags.number, tags.bool, tags.null, tags.atom], color: 'var(--warning)' },
  { tag: [tags.comment, tags.meta], color: 'var(--text-faint)', fontStyle: 'italic' },
  {
    tag: [tags.function(tags.variableName), tags.function(tags.propertyName), tags.labelName],
    color: 'var(--info)',
  },
  { tag: [tags.typeName, tags.className, tags.namespace], color: 'var(--accent)' },
  { tag: [tags.tagName, tags.propertyName], color: 'var(--info)' },
  { tag: tags.attributeName, color: 'var(--accent)' },
  { tag: [tags.punctuation, tags.operator], color: 'var(--text-muted)' },
  { tag: tags.heading, color: 'var(--accent-strong)', fontWeight: '600' },
  { tag: tags.strong, fontWeight: '600' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: [tags.link, tags.url], color: 'var(--info)', textDecoration: 'underline' },
  { tag: tags.monospace, color: 'var(--good)' },
  { tag: tags.quote, color: 'var(--text-muted)' },
  { tag: tags.invalid, color: 'var(--bad)' },
])

/** The editor's cursor, selections, search bar and completions. */
export const EDITOR_PARTS_THEME = EditorView.theme(
  {
    '&.cm-focused': { outline: 'none' },
    '.cm-content': { caretColor: 'var(--accent)' },
    // The cursor shows the focus. A text that is only read has none, so it gets a frame.
    '.cm-content:focus-visible': { boxShadow: 'none' },
    '&:has([aria-readonly]:focus-visible)': {
      outline: '2px solid var(--accent)',
      outlineOffset: '-2px',
    },
    '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--accent)', borderLeftWidth: '2px' },
    '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
      { backgroundColor: 'rgb(226 181 105 / 0.22)' },
    '.cm-selectionMatch': { backgroundColor: 'var(--accent-soft)' },
    '.cm-searchMatch': {
      backgroundColor: 'var(--accent-soft)',
      outline: '1px solid var(--accent)',
    },
    '.cm-searchMatch-selected': { backgroundColor: 'rgb(226 181 105 / 0.4)' },
    '&.cm-focused .cm-matchingBracket': {
      backgroundColor: 'var(--surface-selected)',
      outline: '1px solid var(--border-strong)',
    },
    '.cm-panels': { backgroundColor: 'var(--surface-raised)', color: 'var(--text)' },
    '.cm-panels.cm-panels-top': { borderBottom: '1px solid var(--border)' },
    '.cm-panel.cm-search': {
      padding: '6px 40px 6px 12px',
      fontFamily: 'var(--font-interface)',
      fontSize: 'var(--text-sm)',
    },
    '.cm-panel.cm-search input, .cm-panel.cm-search button, .cm-panel.cm-search label': {
      margin: '2px 6px 2px 0',
      fontSize: 'var(--text-sm)',
      verticalAlign: 'middle',
    },
    '.cm-panel.cm-search input[type=checkbox]': { accentColor: 'var(--accent)' },
    '.cm-textfield': {
      width: '200px',
      height: '26px',
      padding: '0 8px',
      border: '1px solid var(--border-strong)',
      borderRadius: 'var(--radius-md)',
      backgroundColor: 'var(--surface-base)',
    },
    '.cm-textfield:focus': { borderColor: 'var(--accent)', boxShadow: 'none' },
    '.cm-button': {
      height: '26px',
      padding: '0 10px',
      border: '1px solid var(--border)',
      borderRadius: 'var(--radius-md)',
      background: 'var(--surface-overlay)',
      cursor: 'pointer',
    },
    '.cm-button:hover': { borderColor: 'var(--border-strong)', background: 'var(--surface-hover)' },
    '.cm-panel.cm-search [name=close]': {
      top: '8px',
      right: '8px',
      width: '26px',
      height: '26px',
      padding: '0',
      borderRadius: 'var(--radius-md)',
      color: 'var(--text-muted)',
      fontSize: 'var(--text-lg)',
      cursor: 'pointer',
    },
    '.cm-tooltip': {
      border: '1px solid var(--border)',
      borderRadius: 'var(--radius-md)',
      backgroundColor: 'var(--surface-overlay)',
      boxShadow: 'var(--shadow-overlay)',
    },
    '.cm-tooltip-autocomplete > ul > li[aria-selected]': {
      backgroundColor: 'var(--surface-selected)',
      color: 'var(--text)',
    },
  },
  { dark: true },
)
