import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { buildBoardroom, countDebates, parseDebate, readFeed } from './boardroom.ts'

const TRANSCRIPT = `# Raise the price of classes?
**Issue:** Costs rose.
Should we follow?

---

## Turn 1 — Penfra (CFO) · 10:04
Yes.

---
still Penfra

---

## Turn 2 - Oskin
No.
## Turn 3 – Truvo
`

test.each(['\n', '\r\n'])('a transcript with the line end %j is read by turns', (lineEnd) => {
  expect(parseDebate(TRANSCRIPT.replaceAll('\n', lineEnd), 'prices.md')).toEqual({
    file: 'prices.md',
    title: 'Raise the price of classes?',
    issue: 'Costs rose.\nShould we follow?',
    turns: [
      { n: 1, agent: 'Penfra', role: 'CFO', time: '10:04', body: 'Yes.\n\n---\nstill Penfra' },
      { n: 2, agent: 'Oskin', role: '', time: '', body: 'No.\n## Turn 3 – Truvo' },
    ],
  })
})

test('a transcript without its parts is named by its file', () => {
  const parts = { file: 'a.md', title: 'a.md', issue: '', turns: [] }
  expect(parseDebate('**Issue:** still being written', 'a.md')).toEqual(parts)
})

test('the newest debates and posts come first, and what is damaged is passed over', () => {
  const feed = Array.from({ length: 250 }, (_, index) =>
    JSON.stringify({ ts: `t${index}`, channel: index % 2 ? 'growth' : 'board', likes: index }),
  )
  feed.splice(240, 0, '{"ts":', 'null', '7', '')
  feed.push(JSON.stringify({ ts: { not: 'a text' }, body: null }))
  const core = temporaryFolder({
    'orrelin-mind/runtime/boardroom/feed.jsonl': feed.join('\n'),
    'state/boardroom-relay/notes.txt': 'no transcript',
    ...Object.fromEntries(
      Array.from({ length: 60 }, (_, index) => [
        `state/boardroom-relay/${100 + index}.md`,
        index === 58 ? '' : `# Debate ${index}`,
      ]),
    ),
  })
  const { debates, feed: posts, feedMeta, counts } = buildBoardroom(core)
  expect([counts, countDebates(core)]).toEqual([{ debates: 49, feed: 200 }, 60])
  expect([debates[0]?.file, debates.at(-1)?.file]).toEqual(['159.md', '110.md'])
  expect(posts[0]).toEqual({ ts: '', body: '' })
  expect(posts.at(-1)).toEqual({ ts: 't51', channel: 'growth', likes: 51 })
  expect(feedMeta).toMatchObject({
    exists: true,
    latestTs: 't249',
    channels: ['board', 'growth'],
  })
  expect(readFeed(core, 3)).toHaveLength(3)
})

test('a Core without a boardroom names the place where its feed would be', () => {
  const coreRoot = temporaryFolder()
  expect(buildBoardroom(coreRoot)).toEqual({
    coreRoot,
    debates: [],
    feed: [],
    feedMeta: {
      file: `${coreRoot}/orrelin-mind/runtime/boardroom/feed.jsonl`,
      exists: false,
      updatedAt: null,
      latestTs: null,
      channels: [],
    },
    counts: { debates: 0, feed: 0 },
  })
})
