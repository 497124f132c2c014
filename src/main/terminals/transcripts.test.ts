import { execFileSync } from 'node:child_process'
import { chmodSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { settleTranscripts } from './growing-transcript.ts'
import { createLocalTranscriptClient } from './test-transcripts.ts'
import { listSessionMetas, readSession } from './transcript-files.ts'
import { createTranscripts, type Transcripts, transcriptFolder } from './transcripts.ts'

let core: string
let folder: string
let clock: ReturnType<typeof createManualClock>
let worker: ReturnType<typeof createLocalTranscriptClient>
let transcripts: Transcripts

beforeEach(() => {
  core = join(temporaryFolder({ 'core/agents/registry.json': '{}' }), 'core')
  folder = transcriptFolder(core)
  clock = createManualClock()
  worker = createLocalTranscriptClient(clock)
  transcripts = createTranscripts(core, worker, clock)
  transcripts.captureInit('session', '/business', { title: 'Long day' }, { cols: 80, rows: 24 })
})

function kept(): string {
  try {
    const [name] = readdirSync(folder).filter((file) => file.endsWith('.unfinished'))
    return readFileSync(join(folder, name!), 'utf8')
  } catch {
    return ''
  }
}

/** Reading takes its time, as it does in the worker. */
async function keptLater(): Promise<string> {
  await clock.advance(1000)
  return kept()
}

test('what was printed until a power cut is a transcript after the next start', async () => {
  transcripts.captureAppend('session', 'first\r\n')
  await expect.poll(keptLater).toContain('first')
  transcripts.captureAppend('session', 'password: abcdefghijklm\r\n')
  await expect.poll(keptLater).toContain('password: [REDACTED]')
  expect(listSessionMetas(folder, {})).toEqual([])

  const old = join(folder, 'old.md')
  writeFileSync(old, '')
  chmodSync(old, 0o644)
  await settleTranscripts(folder)
  const [row, ...others] = listSessionMetas(folder, {})
  expect(row).toMatchObject({ title: 'Long day', exit: 'interrupted' })
  expect(others).toHaveLength(1)
  for (const { path } of [row!, ...others]) expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('what one worker kept, the next one finishes', async () => {
  transcripts.captureAppend('session', 'first\r\n')
  await expect.poll(keptLater).toContain('first')
  worker.loseAll()
  transcripts.captureAppend('session', 'second\r\n')
  await clock.advance(1000)
  worker.loseAll()
  transcripts.captureAppend('session', 'last\r\n')
  transcripts.captureFlush('session', 0)
  await expect.poll(() => listSessionMetas(folder, {})).toMatchObject([{ exit: '0' }])
  expect(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8')).toMatch(/first\n.*last\n$/s)
})

test('a flood that nobody reads takes little memory', async () => {
  worker.change = () => new Promise(() => {})
  const flood = 'x'.repeat(1024 * 1024)
  const before = process.memoryUsage().heapUsed
  for (let count = 0; count < 100; count += 1)
    transcripts.captureAppend('session', `${flood}${count}`)
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(40 * 1024 * 1024)
})

test('an end while the text is being kept leaves the whole transcript alone', async () => {
  transcripts.captureAppend('session', 'first')
  await clock.advance(1000)
  transcripts.captureAppend('session', ' and last')
  transcripts.captureFlush('session', 0)
  await expect.poll(() => readdirSync(folder)).toEqual([expect.stringMatching(/\.md$/)])
  expect(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8')).toContain('first and last')
})

test('a named pipe among the transcripts holds nobody up', () => {
  const place = temporaryFolder()
  execFileSync('mkfifo', [join(place, 'pipe.md')])
  expect(listSessionMetas(place, {})).toEqual([])
  expect(() => readSession(place, 'pipe.md')).toThrow('no regular file')
})

test('nothing takes the place of a Core that is away', async () => {
  renameSync(core, `${core}-away`)
  transcripts.captureAppend('session', 'text')
  await clock.advance(1000)
  transcripts.captureFlush('session', 0)
  expect(readdirSync(join(core, '..'))).toEqual(['core-away'])
})
