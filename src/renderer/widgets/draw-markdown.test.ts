// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { type DrawnBlock, drawMarkdown } from './draw-markdown.ts'
import { parseMarkdown } from './parse-markdown.ts'

const REPLY = `# Plan
Some text with [a link](https://a.example/x), [another][site]
and ![a chart](chart.png)

- first

- second
  more of it

| Month | Seats |
|---|---|
| March | **12** |
| April | 9 |

\`\`\`ts
const a = '<b>'

\`\`\`
> quoted

1. one
2. two

<b>bold</b> & done`

function draw(element: Element, text: string, drawn: readonly DrawnBlock[] = []) {
  const shown = drawn.map((block) => block.text)
  return drawMarkdown(element, parseMarkdown({ text, shown })!, drawn)
}

test('a text that grows shows what it would have shown at once', () => {
  for (const reply of [REPLY, `${REPLY}\n\n[site]: https://b.example`]) {
    const growing = document.createElement('div')
    let drawn: readonly DrawnBlock[] = []
    for (let length = 1; length <= reply.length; length += 3) {
      drawn = draw(growing, reply.slice(0, length), drawn)
      const whole = document.createElement('div')
      draw(whole, reply.slice(0, length))
      expect(growing.innerHTML.trim(), reply.slice(0, length)).toBe(whole.innerHTML.trim())
    }
  }
})

test.each([
  ['quotes nested deep', '>'.repeat(50_000)],
  ['a paragraph without end', 'a '.repeat(120_000)],
  ['a crowd of words', '*a* '.repeat(50_000)],
  ['one long address of many links', `${'[a][b] '.repeat(5000)}\n\n[b]: /${'c'.repeat(10_000)}`],
])('%s would exhaust the parser or the page', (_, text) => {
  expect(parseMarkdown({ text, shown: [] })).toBeNull()
})

test('a picture within the text is none of its length', () => {
  const picture = `data:image/png;base64,${'A'.repeat(300_000)}`
  expect(parseMarkdown({ text: `![Plan](${picture})` })?.blocks[0]?.html).toContain(picture)
})
