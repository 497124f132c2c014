import { expect, test } from 'vitest'
import { findTerminalLinks } from './find-links.ts'

test.each([
  ['see (src/app/main.ts:12:4), please', ['src/app/main.ts:12:4']],
  ['open https://example.com/a?b=1. Then ~/notes', ['https://example.com/a?b=1', '~/notes']],
  ['"file:///tmp/a b" ../up ./here', ['file:///tmp/a', '../up', './here']],
  ['src/ package.json 3.14 and/or', ['and/or']],
  ['src/a.ts,src/b-c.ts src/a.ts,12,34', ['src/a.ts', 'src/b-c.ts', 'src/a.ts']],
  ['in Übersicht/Größen.md:3, U\u0308ben/a.md', ['Übersicht/Größen.md:3', 'U\u0308ben/a.md']],
  ['已更新src/app.ts文件', ['src/app.ts']],
  [`${'x'.repeat(20_000)}`, []],
  [`/${')'.repeat(100_000)}x`, [`/${')'.repeat(100_000)}x`]],
])('%.40s', (line, texts) => {
  const links = findTerminalLinks(line)
  expect(links.map((link) => link.text)).toEqual(texts)
  expect(links.map((link) => line.slice(link.start, link.end))).toEqual(texts)
})
