import { expect, test } from 'vitest'
import { loadMarkdown } from './markdown-language.ts'

test.each([
  ['a line', '1. '],
  ['a paragraph', '[a](\n'],
])('%s of any length holds the editor up for no more than a moment', async (_, part) => {
  const { parser } = (await loadMarkdown()).language
  const begun = performance.now()
  const tree = parser.parse(`${part.repeat(900_000 / part.length)}\n\n# *Plan*`)
  expect(performance.now() - begun).toBeLessThan(5000)
  // The text around the long one keeps its colours.
  expect(tree.toString()).toContain('ATXHeading1(HeaderMark,Emphasis(')
})
