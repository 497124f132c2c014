import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Page } from '../../host/api.ts'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import { isNotableExit } from '../../shared/terminals/session-exit.ts'
import type { TerminalDataPush, TerminalExitPush } from '../../shared/terminals/types.ts'
import { systemClock } from '../application/clock.ts'
import { createOwnerLifecycleGuard } from '../application/lifetime/owner-lifecycle.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { isRunning } from '../application/test-process.ts'
import { createSessions, type Sessions } from './sessions.ts'
import { createLocalTranscriptClient } from './test-transcripts.ts'
import { listSessionMetas, readSession } from './transcript-files.ts'
import { createTranscripts, transcriptFolder } from './transcripts.ts'

let folder: string
let sessions: Sessions
let logged: unknown[]

beforeEach(() => {
  const core = temporaryFolder({ 'agents/registry.json': '{}' })
  folder = transcriptFolder(core)
  mkdirSync(folder, { recursive: true })
  logged = []
  const app = {
    owners: createOwnerLifecycleGuard(),
    appendCommandLog: (row: object) => void logged.push(row),
    registerOwnedChild: () => null,
  }
  sessions = createSessions(app, createTranscripts(core, createLocalTranscriptClient(systemClock)))
})

afterEach(() => sessions.killAllTerminalSessions())

/** Reads and reports like a window, unless told to hold its reports back. */
function fakePage({ reports = true, onOutput = (_output: string) => {} } = {}) {
  let output = ''
  let exitCode: number | undefined
  const page = {
    id: 1,
    isDestroyed: false,
    onDestroyed: () => () => {},
    send(channel: string, payload: TerminalDataPush | TerminalExitPush) {
      if (channel === 'terminal:exit') exitCode = (payload as TerminalExitPush).exitCode
      else output += (payload as TerminalDataPush).data
      onOutput(output)
      if (reports) sessions.delivery.consumed(payload.id, page, payload.seq)
    },
  } as Page
  return {
    page,
    output: () => output,
    exited: () => expect.poll(() => exitCode).toBeTypeOf('number'),
    exitCode: () => exitCode,
  }
}

function run(page: Page, script: string, context: unknown = false, isShell = false) {
  const { id, pty } = sessions.startSession({
    owner: page,
    program: '/bin/sh',
    args: ['-c', script],
    isShell,
    cwd: folder,
    env: { PATH: process.env.PATH!, LC_ALL: 'C.UTF-8' },
    context,
    reason: 'test',
    label: 'Test',
  })
  sessions.delivery.acknowledge(id, page)
  return { id, pid: pty.pid }
}

test('the exit follows the last output, also of a flood that a lagging page held up', async () => {
  let lags = () => {}
  const isHeldUp = new Promise<void>((resolve) => {
    lags = resolve
  })
  const onOutput = (output: string) => output.length > 1024 * 1024 && lags()
  const lagging = fakePage({ reports: false, onOutput })
  const { id } = run(lagging.page, 'yes ä€😀 | head -c 2600000; printf END; exit 7')
  // Polling could come too late: without reports, reading goes on after 1.5 s.
  await isHeldUp
  const held = lagging.output().length
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(lagging.output()).toHaveLength(held)
  expect(lagging.exitCode()).toBeUndefined()

  sessions.delivery.acknowledge(id, lagging.page)
  await lagging.exited()
  expect(lagging.exitCode()).toBe(7)
  const lines = lagging.output().split('\r\n')
  expect(lines.pop()).toMatch(/END$/)
  expect(new Set(lines)).toEqual(new Set(['ä€😀']))
})

test('many short programs lose nothing', async () => {
  const pages = Array.from({ length: 20 }, () => fakePage())
  for (const { page } of pages) run(page, 'seq 2000')
  await Promise.all(pages.map((page) => page.exited()))
  for (const page of pages) expect(page.output()).toMatch(/\r\n2000\r\n$/)
})

test('a long paste reaches a slow reader whole', async () => {
  const shell = fakePage()
  const { id } = run(shell.page, 'stty -echo; echo ready; sleep 0.2; cksum')
  await expect.poll(shell.output).toContain('ready')
  const paste = 'a line of a long paste\n'.repeat(5000)
  sessions.write(shell.page, id, `${paste}\x04`)
  await shell.exited()
  const expected = execFileSync('cksum', { input: paste, encoding: 'utf8' }).trim()
  expect(shell.output()).toContain(expected)
})

test('a page drives and ends its own sessions only, and takes them with it', async () => {
  const mine = fakePage()
  const other = fakePage()
  const { id, pid } = run(mine.page, 'stty -echo; read line; stty size; sleep 99')
  sessions.resize(mine.page, id, 0, 'x')
  sessions.resize(mine.page, id, 5, 2)
  sessions.resize(other.page, id, 99, 99)
  sessions.write(other.page, id, 'theirs\r')
  expect(await sessions.kill(other.page, id)).toEqual({ ok: false, error: 'not-owner' })
  sessions.write(mine.page, id, 'mine\r')
  await expect.poll(mine.output).toContain('8 20')

  sessions.killSessionsOwnedBy(mine.page)
  await expect.poll(() => isRunning(pid)).toBe(false)
  expect(mine.exitCode()).toBeUndefined()
})

test('the operator need only be told of sessions that ended by themselves', async () => {
  const { page, exited } = fakePage()
  const { id } = run(page, 'exit 3')
  await exited()
  const someone = fakePage()
  const shell = run(someone.page, 'exit 1', false, true)
  await someone.exited()
  const ended = run(page, 'sleep 99')
  const left = run(page, 'sleep 99')
  const seen: boolean[][] = []
  sessions.beforeKill(async () => {
    seen.push([ended, left].map(({ pid }) => isRunning(pid)))
  })
  await sessions.kill(page, ended.id)
  await expect.poll(() => isRunning(ended.pid)).toBe(false)
  sessions.killSessionsOwnedBy(page)
  expect(seen).toEqual([
    [true, true],
    [false, true],
  ])
  expect([...sessions.closed]).toEqual([ended.id, left.id])
  expect(sessions.closed).not.toContain(id)

  const open = run(page, 'sleep 99')
  sessions.killAllTerminalSessions()
  const exitOf = (session: string) =>
    (logged as CommandLogRow[]).find(
      ({ event, runId }) => event === 'terminal.exited' && runId === session,
    )
  for (const each of [ended, left, open]) {
    await expect.poll(() => exitOf(each.id)).toMatchObject({ exitStatus: 129, closed: true })
  }
  await expect.poll(() => exitOf(shell.id)).toMatchObject({ exitStatus: 1, closed: true })
  expect(exitOf(id)).toMatchObject({ exitStatus: 3 })
  expect(exitOf(id)).not.toHaveProperty('closed')
})

test.each([
  ['a missing shell', { program: '/no/shell', cwd: '/' }],
  ['a vanished folder', { program: '/bin/sh', cwd: '/no/folder' }],
])('%s is an error and leaves no trace', (_name, place) => {
  const lane = { owner: null, args: [], env: {}, context: {}, reason: 'test', label: 'Test' }
  expect(() => sessions.startSession({ ...lane, ...place })).toThrow(/not found/)
  expect(sessions.sessions.size).toBe(0)
})

test('a session leaves one clean transcript', async () => {
  const context = { title: 'Two\nlines', agent: 'beta', surface: 'agent' }
  const shell = fakePage()
  run(shell.page, "printf '\\033[1mpassword: abcdefghijklm\\033[0m\\n\\n\\n\\ndone\\n'", context)
  await shell.exited()
  // Arguments may hold a brief.
  expect(JSON.stringify(logged)).not.toContain('done')
  run(shell.page, 'sleep 99', { agent: 'gamma', title: { toString: null } })
  sessions.killAllTerminalSessions()

  await expect.poll(() => listSessionMetas(folder, {})).toHaveLength(2)
  const [quit] = listSessionMetas(folder, { agent: 'gamma' })
  expect(quit).toMatchObject({ exit: 'app-shutdown' })
  expect(isNotableExit(quit!.exit)).toBe(false)
  const [row] = listSessionMetas(folder, { agent: 'beta', surface: 'agent' })
  expect(row).toMatchObject({ title: 'Two lines', client: '_global', exit: '0', truncated: false })
  const { content } = readSession(folder, `../../${row!.file}`)
  expect(content).toBe(readFileSync(row!.path, 'utf8'))
  expect(content).toMatch(/\n---\npassword: \[REDACTED\]\n\ndone\n$/)
  expect(() => readSession(folder, '../secret.txt')).toThrow('invalid session file')
})
