import { appendFileSync, chmodSync, existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { commandLogTail, createCommandLog } from '../command-log.ts'
import { temporaryFolder } from '../test-folder.ts'
import { safeReadJsonlTail } from './json-lines.ts'

test('the newest rows come first, and a bad line is masked and cut', () => {
  const bad = `API_KEY=hidden ${'x'.repeat(300)}`
  const folder = temporaryFolder({ log: `{"n":1}\r\n\n{"n":2}\n${bad}` })
  const file = join(folder, 'log')
  expect(safeReadJsonlTail(file, 2)).toEqual([
    { invalid: true, line: `API_KEY=[redacted] ${'x'.repeat(181)}` },
    { n: 2 },
  ])
  expect(safeReadJsonlTail(file)).toHaveLength(3)
  expect(safeReadJsonlTail(join(folder, 'missing'))).toEqual([])
})

test('a row counts as bad for its levels, not for the brackets in its texts', () => {
  const row = { text: `"\\${'['.repeat(2000)}`, rows: Array.from({ length: 2000 }, () => [{}]) }
  const deep = `${'['.repeat(2000)}${']'.repeat(2000)}`
  const folder = temporaryFolder({ log: `${deep}\n \n\n  ${JSON.stringify(row)}` })
  expect(safeReadJsonlTail(join(folder, 'log'))).toEqual([
    row,
    { invalid: true, line: '['.repeat(200) },
  ])
})

test.each([0, 1, 2, 3])('a long file is read back whole, shifted by %i bytes', (shift) => {
  // Every chunk border then falls into another byte of a four-byte character in some run.
  const rows = Array.from({ length: 60 }, (_, n) => ({ n, text: '🜁'.repeat(n === 30 ? 4e4 : 900) }))
  const lines = rows.map((row) => `${JSON.stringify(row)}\n`).join('')
  const folder = temporaryFolder({ log: `${' '.repeat(shift)}${lines}${' '.repeat(shift)}` })
  expect(safeReadJsonlTail(join(folder, 'log'), 40)).toEqual(rows.slice(-40).reverse())
  expect(safeReadJsonlTail(join(folder, 'log'), 100)).toEqual(rows.toReversed())
})

test('no log is begun where the Core was', () => {
  const CORE_ROOT = join(temporaryFolder(), 'core')
  const warned = vi.spyOn(console, 'error').mockReturnValue()
  createCommandLog({ CORE_ROOT, COMMAND_LOG: join(CORE_ROOT, 'log.jsonl') })({ event: 'x' })
  warned.mockRestore()
  expect(existsSync(CORE_ROOT)).toBe(false)
})

test('a command-log row leads with its time, masks what programs say and drops what it lacks', () => {
  const CORE_ROOT = temporaryFolder({ 'agents/registry.json': '{}' })
  const file = join(CORE_ROOT, 'new', 'log.jsonl')
  const append = createCommandLog({ CORE_ROOT, COMMAND_LOG: file })
  append({ event: 'file.saved', command: 'save TOKEN=abc', reason: 'KEY=1', label: 'Save' })
  append({ event: 'file.saved', command: '' })
  appendFileSync(file, 'not json\n')
  const [, second, first] = safeReadJsonlTail(file) as Record<string, unknown>[]
  expect(Object.entries(first!)).toEqual([
    ['ts', expect.any(String)],
    ['event', 'file.saved'],
    ['command', 'save TOKEN=[redacted]'],
    ['reason', 'KEY=[redacted]'],
    ['label', 'Save'],
  ])
  expect(Object.keys(second!)).toEqual(['ts', 'event'])
})

test('rows that others wrote into the command log read as texts', () => {
  const row = { ts: 5, label: { a: 1 }, command: ['x'], exitStatus: 2, cwd: 'c'.repeat(9000) }
  const folder = temporaryFolder({ log: `${JSON.stringify(row)}\nnull\n` })
  expect(commandLogTail(join(folder, 'log'), 9)).toEqual([
    { invalid: true, line: 'null' },
    { ts: '5', label: '', command: '', exitStatus: 2, cwd: 'c'.repeat(4000) },
  ])
})

test('the command log is closed to others, and leaves out what follows an address', () => {
  const CORE_ROOT = temporaryFolder({ 'agents/registry.json': '{}', log: '' })
  const file = join(CORE_ROOT, 'log')
  chmodSync(file, 0o644)
  const append = createCommandLog({ CORE_ROOT, COMMAND_LOG: file })
  append({ command: 'open https://example.test/login?code=abc#part now' })
  expect(safeReadJsonlTail(file)).toMatchObject([
    { command: 'open https://example.test/login?[redacted] now' },
  ])
  expect(statSync(file).mode & 0o777).toBe(0o600)
})
