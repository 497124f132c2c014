import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testWithTmux } from '../../../stand-ins/tmux.ts'
import type { Page } from '../../host/api.ts'
import type { TerminalDataPush, TerminalExitPush } from '../../shared/terminals/types.ts'
import { createOwnerLifecycleGuard } from '../application/lifetime/owner-lifecycle.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { isRunning } from '../application/test-process.ts'
import { createFolderPolicyStore } from './folder-policy.ts'
import { killAllOwned } from './kill-all-owned.ts'
import { reattachmentHandlers } from './reattachment.ts'
import { createSessions } from './sessions.ts'
import { createTmuxBridge } from './tmux/tmux-bridge.ts'
import { createTranscripts } from './transcripts.ts'
import { createWorkSessions } from './work-sessions.ts'

let folder: string
let app: ReturnType<typeof startApp>

/** The terminals of one run of the app. A second one stands for the app after a restart. */
function startApp() {
  const tmux = createTmuxBridge(join(folder, 'tmux'))
  const work = createWorkSessions(tmux, createFolderPolicyStore(join(folder, 'policy.json')))
  const owners = createOwnerLifecycleGuard()
  const host = { owners, appendCommandLog: () => {}, registerOwnedChild: () => null }
  const sessions = createSessions(host, createTranscripts(folder, null), work)
  const logFile = join(folder, 'readopt.log')
  const handlers = reattachmentHandlers(host, sessions, tmux, work, logFile)
  return {
    tmux,
    sessions,
    list: (page: Page) => handlers['kelvo:listTmuxWorkSessions'](page),
    attach: (page: Page, id: string) => handlers['kelvo:attachTmuxWorkSession'](page, id),
  }
}

beforeEach(async () => {
  folder = temporaryFolder()
  // The operator's own sessions live on the common socket.
  vi.stubEnv('TMUX_TMPDIR', folder)
  app = startApp()
  await app.tmux.lookedUp
})

afterEach(() => {
  app.sessions.killAllTerminalSessions()
  tmuxServer('kill-server')
})

function tmuxServer(...args: string[]): string {
  try {
    return execFileSync('tmux', ['-L', 'orrelin-os', ...args], { encoding: 'utf8', stdio: 'pipe' })
  } catch {
    return ''
  }
}

function openPage({ sessions } = app) {
  let output = ''
  const exits: number[] = []
  const page = {
    id: 1,
    isDestroyed: false,
    onDestroyed: () => () => {},
    send(channel: string, payload: TerminalDataPush | TerminalExitPush) {
      if (channel === 'terminal:exit') exits.push((payload as TerminalExitPush).exitCode)
      else output += (payload as TerminalDataPush).data
      sessions.delivery.consumed(payload.id, page, payload.seq)
    },
  } as Page
  return {
    page,
    output: () => output,
    exits,
    shows: (text: string | RegExp) => expect.poll(() => output).toMatch(text),
    ends: () => expect.poll(() => exits).toHaveLength(1),
  }
}

function run(page: Page, args: string[], { cwd = folder, env = {}, ...lane } = {}) {
  const session = app.sessions.startSession({
    owner: page,
    program: '/bin/sh',
    args,
    cwd,
    env: { PATH: process.env.PATH!, LC_ALL: 'C.UTF-8', ...env },
    context: false,
    persistent: true,
    reason: 'test',
    label: 'Test',
    ...lane,
  })
  expect(session.persistent).toBe(true)
  app.sessions.delivery.acknowledge(session.id, page)
  return session
}

testWithTmux('a persistent program finds what it would find in a plain terminal', async () => {
  const { page, output, exits, ends } = openPage()
  const odd = join(folder, "a|b #(touch pwned) #{pid} 'q' ä\n%H;")
  mkdirSync(odd)
  const brief = `it's "long" $HOME \`ls\` ${'x'.repeat(60_000)}`
  const script =
    'printf "%s\n" "$PWD" "$TERM_PROGRAM" "$WORD" "$TMUX"; printf %s "$1" | cksum; stty size; seq 30000; exit 7'
  const env = { TERM_PROGRAM: 'OrrelinOS', WORD: 'ü=1' }
  run(page, ['-c', script, 'sh', brief], { cwd: odd, env })
  await ends()

  expect(exits).toEqual([7])
  const checksum = execFileSync('cksum', { input: brief, encoding: 'utf8' }).trim()
  const numbers = Array.from({ length: 30_000 }, (_, index) => index + 1)
  const expected = [odd, 'OrrelinOS', 'ü=1', '', checksum, '28 120', ...numbers, '']
  expect(output().replaceAll('\r\n', '\n')).toBe(expected.join('\n'))
  expect(existsSync(join(odd, 'pwned'))).toBe(false)
  expect(readdirSync(join(folder, 'tmux'))).toEqual(['tmux.conf'])
  expect(tmuxServer('list-sessions')).toBe('')
})

testWithTmux(
  'what is typed reaches a persistent program as it is, with one answer to each question',
  async () => {
    const { page, shows, output } = openPage()
    const ask = String.raw`printf '\033[6n\033[31mready'`
    const { id } = run(page, ['-c', `stty raw -echo; ${ask}; od -An -c -v -w999 -N 25; stty size`])
    await shows('ready')
    // tmux answers. A second answer, of the page's emulator, would look like typing.
    expect(output()).toBe('\x1b[31mready')
    app.sessions.resize(page, id, 100, 40)
    app.sessions.write(page, id, '\x02\x1b\x1b[Aé')
    app.sessions.write(page, id, '\x1b[200~"a\\\';\r#{pid}\x1b[201~')
    await shows('40 100')
    const [typed] = output().slice('\x1b[31mready'.length).split('\n')
    expect(typed!.replace(/\s+/g, ' ').trim()).toBe(
      String.raw`033 [ 1 ; 1 R 002 033 033 [ A 303 251 " a \ ' ; \r # { p i d }`,
    )
  },
)

testWithTmux('work runs on without the app, and is back with its screen', async () => {
  const before = openPage()
  const script =
    'printf "\\033[32mstarted\\033[m\\n"; seq 100; printf "\\033[?1h$ "; read line; echo "got $line"; sleep 600'
  const { id } = run(before.page, ['-c', script], {
    metadata: { label: 'Night\nbuild | 1;', preset: 'shell', surface: 'grid' },
  } as object)
  await before.shows(/100\r\n/)
  app.sessions.killAllTerminalSessions()

  const restarted = startApp()
  const after = openPage(restarted)
  const name = `qov-${id}`
  expect(await restarted.list(after.page)).toEqual({
    ok: true,
    sessions: [
      {
        name,
        sessionId: id,
        cwd: folder,
        agentId: null,
        surface: 'grid',
        label: 'Night build | 1;',
        taskId: null,
        preset: 'shell',
      },
    ],
  })
  expect(await restarted.attach(after.page, id)).toEqual({ ok: true, sessionId: id, cwd: folder })
  restarted.sessions.delivery.acknowledge(id, after.page)
  await after.shows(/started[\s\S]*\r\n100\r\n\$/)
  restarted.sessions.write(after.page, id, 'typed\r')
  await after.shows('got typed')

  expect(await restarted.sessions.kill(after.page, id)).toEqual({ ok: true })
  expect(tmuxServer('list-sessions')).toBe('')
  expect(await restarted.attach(after.page, id)).toEqual({ ok: false, error: 'not-found' })
  restarted.sessions.killAllTerminalSessions()
})

testWithTmux(
  'a page that reloads takes its work up again, and only an explicit end ends it',
  async () => {
    const { page, exits, shows, output } = openPage()
    const other = openPage()
    const { id } = run(page, ['-c', 'trap "" HUP; echo pid $$; while :; do sleep 0.1; done'])
    await shows(/pid \d+\r/)
    const pid = Number(/\d+/.exec(output()))
    expect(await app.attach(other.page, id)).toEqual({ ok: false, error: 'already-attached' })

    app.sessions.killSessionsOwnedBy(page)
    expect(await app.attach(page, id)).toMatchObject({ ok: true })
    expect(await app.sessions.kill(page, id, true)).toEqual({ ok: true })
    expect(await app.attach(page, id)).toMatchObject({ ok: true })
    expect(exits).toEqual([])

    for (const stranger of ['', '-', id.slice(0, 8), `${id}!`, '*']) {
      expect(await app.sessions.kill(other.page, stranger)).toEqual({ ok: false })
    }
    expect(await killAllOwned(app.sessions, other.page, [id])).toBe(0)
    expect(await killAllOwned(app.sessions, page, [])).toBe(1)
    // Also a program that ignores the end of its terminal.
    await expect.poll(() => isRunning(pid)).toBe(false)
    expect(exits).toHaveLength(1)
  },
)

testWithTmux('work that is ended as it begins does not go on', async () => {
  const { page, exits } = openPage()
  const { id, pty } = run(page, ['-c', 'sleep 600'])
  // The client runs, and has yet to start the server and the session.
  while (pty.pid === 0) await new Promise(setImmediate)
  await app.sessions.kill(page, id)
  await expect.poll(() => exits).toHaveLength(1)
  expect(await app.list(page)).toEqual({ ok: true, sessions: [] })
})

testWithTmux('sessions that start and end at the same time do each other no harm', async () => {
  const { page, exits } = openPage()
  for (let pair = 0; pair < 20; pair += 1) {
    run(page, ['-c', 'true'])
    run(page, ['-c', 'sleep 600'])
  }
  // On a busy machine each takes seconds, and they take turns.
  await expect.poll(() => exits, { timeout: 240_000 }).toHaveLength(20)
  expect(exits).toEqual(Array(20).fill(0))
  expect(await app.list(page)).toMatchObject({ sessions: { length: 20 } })
})

testWithTmux('a server that dies under the app ends the sessions that it held', async () => {
  const { page, ends, shows } = openPage()
  const { id } = run(page, ['-c', 'echo up; sleep 600'])
  await shows('up')
  process.kill(Number(tmuxServer('display-message', '-p', '#{pid}')), 'SIGKILL')
  await ends()
  expect(await app.list(page)).toEqual({ ok: true, sessions: [] })
  expect(await app.sessions.kill(page, id)).toEqual({ ok: false })
})

test.each([
  ['no', null],
  ['an old', 'echo tmux 3.1c'],
  ['a broken', 'exit 1'],
  ['a hanging', 'exec sleep 600'],
])('with %s tmux, sessions are plain and nothing fails', async (_name, script) => {
  const fake = join(folder, 'fake-tmux')
  if (script) writeFileSync(fake, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  const tmux = createTmuxBridge(folder, [fake])
  await tmux.lookedUp
  expect(tmux.isTmuxAvailable()).toBe(false)
  expect(await tmux.listWorkSessions()).toEqual([])
  expect(await tmux.killTmuxSession('qov-1')).toBe(false)
  const work = createWorkSessions(tmux, createFolderPolicyStore(join(folder, 'policy.json')))
  const lane = { program: '/bin/sh', args: [], persistent: true }
  expect(work.open('1', lane, {} as never)).toBeUndefined()
})
