import { execFileSync, spawn } from 'node:child_process'
import {
  chmodSync,
  chownSync,
  linkSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { readText, stageOf, writeFileAtomically } from './files.ts'
import { folderEntries, keepFirst } from './folder-entries.ts'
import { appendJsonLine, safeReadJsonlTail } from './json-lines.ts'
import { readRegularFile, readRegularFileSync } from './regular-files.ts'

const SOMEBODY = 65_534

test('a written file keeps its other names', () => {
  const folder = temporaryFolder({ a: 'old and longer' })
  const [a, b] = [join(folder, 'a'), join(folder, 'b')]
  linkSync(a, b)
  writeFileAtomically(a, 'new')
  expect([readFileSync(b, 'utf8'), statSync(b).nlink]).toEqual(['new', 2])
})

test('a file is written though its folder takes no new ones', ({ skip }) => {
  const folder = temporaryFolder({ a: 'old' })
  chmodSync(join(folder, 'a'), 0o666)
  chmodSync(folder, 0o555)
  onTestFinished(() => chmodSync(folder, 0o755))
  // No folder refuses root.
  if (process.getuid?.() === 0) {
    try {
      process.seteuid!(SOMEBODY)
    } catch {
      skip('this Node lets root act as nobody else')
    }
    onTestFinished(() => process.seteuid!(0))
  }
  writeFileAtomically(join(folder, 'a'), 'new')
  expect(readFileSync(join(folder, 'a'), 'utf8')).toBe('new')
})

test.runIf(process.getuid?.() === 0)('a file of another user stays theirs', () => {
  const folder = temporaryFolder({ a: 'old' })
  const file = join(folder, 'a')
  chownSync(file, SOMEBODY, SOMEBODY)
  writeFileAtomically(file, 'new')
  const { uid, gid } = statSync(file)
  expect([readFileSync(file, 'utf8'), uid, gid]).toEqual(['new', SOMEBODY, SOMEBODY])
  expect(readdirSync(folder)).toEqual(['a'])
})

test('what a killed app left half written goes with the next write, and one under way stays', () => {
  const folder = temporaryFolder({ a: 'old' })
  const file = join(folder, 'a')
  writeFileSync(stageOf(file), 'ne')
  writeFileAtomically(file, 'new')
  expect(readdirSync(folder)).toHaveLength(2)
  utimesSync(stageOf(file), 0, 0)
  writeFileAtomically(file, 'newer')
  expect(readdirSync(folder)).toEqual(['a'])
  expect(readFileSync(file, 'utf8')).toBe('newer')
})

test.skipIf(process.platform === 'win32')('a named pipe is not waited for', async () => {
  const pipe = join(temporaryFolder(), 'feed.jsonl')
  execFileSync('mkfifo', [pipe])
  // A reader that does wait is set free after a while, and has read something.
  const writer = spawn('sh', ['-c', 'sleep 3; echo "{}" > "$0"', pipe], { stdio: 'ignore' })
  onTestFinished(() => void writer.kill('SIGKILL'))
  expect(readText(pipe)).toBeNull()
  expect(safeReadJsonlTail(pipe)).toEqual([])
  expect(() => appendJsonLine(pipe, {})).toThrow('no regular file')
  await expect(readRegularFile(pipe)).rejects.toThrow('no regular file')
})

test.runIf(process.platform === 'linux')(
  'a file that claims no size is read, but not for ever',
  async () => {
    expect(readText('/proc/self/status')).toContain('Name:')
    const endless = '/proc/self/pagemap'
    expect(() => readRegularFileSync(endless, 100_000)).toThrow('too large')
    await expect(readRegularFile(endless, 100_000)).rejects.toThrow('too large')
  },
)

test('the first of many are kept in order, and the others counted', () => {
  const numbers = Array.from({ length: 1000 }, (_, index) => (index * 7919) % 1000)
  for (const limit of [1, 10, 999, 1000, 5000]) {
    const list = keepFirst<number>(limit, (a, b) => a - b)
    for (const number of numbers) list.add(number)
    const first = numbers.toSorted((a, b) => a - b).slice(0, limit)
    expect(list.result()).toEqual({ first, unlisted: 1000 - first.length })
  }
  expect([...folderEntries(join(temporaryFolder(), 'none'))]).toEqual([])
})
