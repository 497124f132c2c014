import { execFileSync } from 'node:child_process'
import { chmodSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { settleTranscripts } from './growing-transcript.ts'
import { listSessionMetas, readSession } from './transcript-files.ts'
import { createTranscripts, type Transcripts, transcriptFolder } from './transcripts.ts'

let core: string
let folder: string
let clock: ReturnType<typeof createManualClock>
let transcripts: Transcripts

beforeEach(() => {
  core = join(temporaryFolder({ 'core/agents/registry.json': '{}' }), 'core')
  folder = transcriptFolder(core)
  clock = createManualClock()
  transcripts = createTranscripts(core, true, clock)
  transcripts.captureInit('session', '/business', { title: 'Long day' })
})

function kept(): string {
  try {
    const [name] = readdirSync(folder).filter((file) => file.endsWith('.unfinished'))
    return readFileSync(join(folder, name!), 'utf8')
  } catch {
    return ''
  }
}

test('what was printed until a power cut is a transcript after the next start', async () => {
  transcripts.captureAppend('session', 'first\r\n')
  await clock.advance(1000)
  await expect.poll(kept).toContain('first')
  transcripts.captureAppend('session', 'password: abcdefghijklm\r\n')
  await clock.advance(1000)
  await expect.poll(kept).toContain('password: [REDACTED]')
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

test('a flood is written once, then once more to say that it was cut', async () => {
  transcripts.captureAppend('session', 'x'.repeat(400 * 1024))
  await clock.advance(1000)
  await expect.poll(kept).toContain('truncated: false')
  transcripts.captureAppend('session', 'more')
  await clock.advance(9000)
  expect(kept()).toContain('truncated: false')
  await clock.advance(2000)
  await expect.poll(kept).toContain('truncated: true')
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
