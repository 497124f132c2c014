import { expect, test } from 'vitest'
import { loadMarkdown } from './markdown-language.ts'

test.each([
  ['a line', '1. '],
  ['a paragraph', '[a](\n'],
])('%s of any length holds the editor up for no more than a moment', async (_, part) => {
  const { parser } = (await loadMarkdown()).language
  const before = process.cpuUsage()
  const tree = parser.parse(`${part.repeat(900_000 / part.length)}\n\n# *Plan*`)
  // Microseconds of processor time, whatever else runs.
  expect(process.cpuUsage(before).user).toBeLessThan(5_000_000)
  // The text around the long one keeps its colours.
  expect(tree.toString()).toContain('ATXHeading1(HeaderMark,Emphasis(')
})
