import { beforeEach, expect, test } from 'vitest'
import { createSessionText, type SessionText } from './session-text.ts'

const SIZE = { cols: 60, rows: 14 }
const REPLY = Array.from({ length: 40 }, (_, index) => `  ${index + 1}. order ${1000 + index}`)
const TALK = [
  'Agent 1.0',
  '',
  '> What is open?',
  '',
  'These orders are open:',
  ...REPLY,
  '',
  'Done.',
]

let text: SessionText
let shown: string[]

beforeEach(() => {
  text = createSessionText(SIZE)
  shown = []
})

/** Draws as coding agents do: words that stand there already stay, and blanks are jumped over. */
async function draw(rows: readonly string[]): Promise<void> {
  let output = ''
  for (const [row, line] of rows.entries()) {
    const before = shown[row] ?? ''
    if (line === before) continue
    for (const { 0: word, index } of line.matchAll(/\S+/g)) {
      if (before.slice(index, index + word.length) === word) continue
      output += `\x1b[${row + 1};${index + 1}H${word}`
    }
    for (const { 0: word, index } of before.matchAll(/\S/g)) {
      if ((line[index] ?? ' ') === ' ') output += `\x1b[${row + 1};${index + 1}H${word && ' '}`
    }
  }
  shown = [...rows]
  await text.write(output)
}

const FOOTER = ['─'.repeat(60), '>', '─'.repeat(60)]

/** The talk until that line above the prompt, with its question held in view. */
function screen(end: number, isPinned = true): string[] {
  const height = SIZE.rows - FOOTER.length
  const start = Math.max(0, end - height)
  const rows = TALK.slice(start, end)
  if (isPinned && start > 2) rows[0] = TALK[2]!
  return [...rows, ...Array(height - rows.length).fill(''), ...FOOTER]
}

async function talk(): Promise<void> {
  await text.write('$ agent\r\n\x1b[?1049h\x1b[H')
  for (let end = 1; end <= TALK.length; end += 1 + (end % 3)) await draw(screen(end))
  await draw(screen(TALK.length))
}

test('the talk with an agent reads like its screen, long replies included', async () => {
  await talk()
  expect(text.lines()).toEqual(['$ agent', ...TALK, ...FOOTER])
  await text.write('\x1b[?1049l$ exit')
  expect(text.lines()).toEqual(['$ agent', ...TALK, ...FOOTER, '$ exit'])
})

test('who goes back in the text finds it once in the transcript', async () => {
  await talk()
  for (const end of [38, 28, 18, 21, 31]) await draw(screen(end))
  expect(text.lines()).toEqual(['$ agent', ...TALK, ...FOOTER])
  await draw(screen(TALK.length))
  expect(text.lines()).toEqual(['$ agent', ...TALK, ...FOOTER])
})

test('a dialog that covers the talk tears no hole in it', async () => {
  await talk()
  await draw(['Settings', '', 'Theme: dark', 'Model: large', ...Array(SIZE.rows - 4).fill('')])
  await draw(screen(TALK.length))
  const lines = text.lines()
  expect(lines.filter((line) => REPLY.includes(line))).toEqual(expect.arrayContaining(REPLY))
  expect(lines.slice(-FOOTER.length - 1)).toEqual(['Done.', ...FOOTER])
})

test('what was asked stays when its answer fills the screen at once', async () => {
  await text.write('\x1b[?1049h\x1b[H')
  const asked = ['Agent 1.0', '', '> Ask two helpers', '', '', '', '', '', '', '', 'Thinking…']
  await draw([...asked, ...FOOTER])
  const helpers = ['Helper one', '  is at work', '', 'Helper two', '  is at work', '', '']
  await draw([...helpers, 'Thinking…', ...FOOTER, 'main', 'one 1s', 'two 1s'])
  const lines = text.lines()
  expect(lines.slice(0, 3)).toEqual(['Agent 1.0', '', '> Ask two helpers'])
  expect(lines.filter((line) => line.startsWith('Helper'))).toEqual(['Helper one', 'Helper two'])
})

test('questions that cover the talk one after the other leave it once', async () => {
  const asks = (command: string) => [
    ...['', '', command, '─'.repeat(60), 'Run a program', command, 'It may change files.'],
    ...['Do you want to proceed?', '1. Yes', '2. Yes, always', '3. No', '', 'esc to cancel', ''],
  ]
  const talked = ['', '> Hello', '', 'Good morning.', '', '> Plan the week', '']
  await text.write('\x1b[?1049h\x1b[H')
  await draw([...talked, 'reading prices', '', '', '', ...FOOTER])
  await draw(asks('reading prices'))
  await draw([...talked, 'reading prices', '', '', 'Thinking…', ...FOOTER])
  await draw(asks('counting days'))
  const lines = text.lines()
  for (const line of talked.filter(Boolean)) {
    expect(lines.filter((each) => each === line)).toEqual([line])
  }
})

test('pages that are turned whole are all kept', async () => {
  const pages = [0, 1, 2].map((page) => REPLY.slice(page * 13, page * 13 + 13))
  await text.write('\x1b[?1049h\x1b[H')
  for (const page of [0, 1, 2, 1]) await draw([...pages[page]!, ':'])
  await text.write('\x1b[?1049l')
  expect(
    text
      .lines()
      .filter((line) => REPLY.includes(line))
      .sort(),
  ).toEqual(pages.flat().sort())
})

test('what a shell printed stays when its screen is cleared', async () => {
  await text.write(`$ ls\r\n${'long '.repeat(20)}\r\n10%\r20%\r\n$ clear\r\n`)
  await text.write('\x1b[H\x1b[2J\x1b[3J$ pwd\r\n/shop\r\n')
  expect(text.lines().filter(Boolean)).toEqual([
    '$ ls',
    'long '.repeat(20).trim(),
    '20%',
    '$ clear',
    '$ pwd',
    '/shop',
  ])
})

test('a program that prints everything anew for another width is kept once', async () => {
  const story = TALK.map((line) => line.replace('order', 'one of the many orders of this shop:'))
  await text.write(story.join('\r\n'))
  text.resize({ cols: 30, rows: SIZE.rows })
  const narrow = story.flatMap((line) => line.match(/.{1,30}/g) ?? [''])
  await text.write(`\x1b[?2026h\x1b[H\x1b[2J\x1b[3J`)
  await text.write(`${narrow.join('\r\n')}\x1b[?2026l`)
  expect(text.lines()).toEqual(narrow.map((line) => line.trimEnd()))
})

test('of a flood the beginning and the end are kept', async () => {
  const flood = Array.from({ length: 100_000 }, (_, index) => `line ${index}`)
  for (let start = 0; start < flood.length; start += 5000) {
    await text.write(`${flood.slice(start, start + 5000).join('\r\n')}\r\n`)
  }
  const lines = text.lines()
  const gap = lines.indexOf('[…]')
  expect(text.isCut()).toBe(true)
  expect(lines.slice(0, gap - 1)).toEqual(flood.slice(0, gap - 1))
  expect(lines.slice(0, gap).join('\n').length).toBeGreaterThan(400 * 1024 - 100)
  expect(lines.slice(gap + 2, -1)).toEqual(flood.slice(gap + 3 - lines.length))
  expect(lines.length - gap).toBeGreaterThan(900)
})

test('what a reset terminal shows comes behind what it showed before', async () => {
  await text.write('$ top\r\n\x1b[?1049h\x1b[Hbusy')
  await text.write('\x1bc$ ls\r\nplan.md\r\n')
  await text.write('\x1bc$ exit')
  expect(text.lines().filter(Boolean)).toEqual(['$ top', 'busy', '$ ls', 'plan.md', '$ exit'])
})

test('a hostile file holds up nothing', async () => {
  for (const final of 'LMSTIZb') await text.write(`word\x1b[2147483647${final}\r\n`)
  await text.write('done')
  expect(text.lines()).toEqual([...Array(7).fill('word'), 'done'])
})

test('the end of a flood that came at once follows a gap, whole lines only', async () => {
  const lines = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => `\x1b[32mline\x1b[0m ${from + index}\r\n`).join('')
  await text.write(lines(0, 50_000))
  const flood = lines(50_000, 50_000)
  const colour = 3
  await text.write(flood.slice(0, colour))
  expect(text.isFlood(flood.slice(colour))).toBe(true)
  await text.writeEnd(flood.slice(colour))
  const kept = text.lines()
  const end = kept.slice(kept.indexOf('[…]') + 2, -1)
  expect(end.length).toBeGreaterThan(900)
  expect(end).toEqual(end.map((_, index) => `line ${100_000 - end.length + index}`))
  expect(text.isFlood(`${flood}\x1b[H`.padEnd(2 * flood.length))).toBe(false)
})
