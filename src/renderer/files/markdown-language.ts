import type { LanguageSupport } from '@codemirror/language'

/** Characters. Nobody writes a longer line or paragraph by hand. */
const LONG_TEXT = 5000

/**
 * The editor's parser takes minutes for some long lines and paragraphs, and nothing can interrupt it.
 * These stay without colours.
 */
export async function loadMarkdown(): Promise<LanguageSupport> {
  const { markdown } = await import('@codemirror/lang-markdown')
  return markdown({
    extensions: {
      parseBlock: [
        {
          name: 'LongLine',
          before: 'LinkReference',
          parse(context, { text }) {
            if (text.length <= LONG_TEXT) return false
            context.nextLine()
            return true
          },
        },
      ],
      parseInline: [
        {
          name: 'LongParagraph',
          before: 'Escape',
          parse: ({ offset, end }) => (end - offset > LONG_TEXT ? end : -1),
        },
      ],
    },
  })
}
