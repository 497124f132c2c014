import { execFileSync } from 'node:child_process'
import { mkdtempSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { isRunning } from '../src/main/application/test-process.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { endPersistentWork, launchApp, type RealApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { testWithTmux } from '../stand-ins/tmux.ts'

let folder: string
let data: string
let core: string
let app: Omit<RealApp, 'core'>

beforeAll(async () => {
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-work-')))
  data = join(folder, 'data')
  core = createFixtureCore(join(folder, 'workspace', 'core'))
  app = await launchApp(core, data)
})
afterAll(async () => {
  await app?.stop()
  await endPersistentWork(data)
  await removeFolder(folder)
})

declare global {
  interface Window {
    heard?: string
  }
}

/** The session's output gathers in the page from here on. */
async function listen(page: Page, id: string): Promise<void> {
  await page.evaluate(async (id) => {
    window.heard = ''
    window.kelvoOS.onTerminalData((event) => {
      if (event.id === id) window.heard += event.data
    })
    const { events } = await window.kelvoOS.terminalAck(id)
    for (const event of events) if (event.kind === 'data') window.heard += event.data
  }, id)
}

async function lastCount(page: Page): Promise<number> {
  const heard = await page.evaluate(() => window.heard ?? '')
  return Number([...heard.matchAll(/count-(\d+)\r/g)].at(-1)?.[1] ?? 0)
}

testWithTmux(
  'work in a cloud folder counts on while the app is killed, and takes typing again',
  async () => {
    const created = await app.page.evaluate(async (root) => {
      const plain = await window.kelvoOS.terminalCreate(root)
      const policy = await window.kelvoOS.setFolderPolicy(root, { cloud: true })
      const session = await window.kelvoOS.terminalCreate(root, { title: 'Counter' })
      return { plain, policy, session }
    }, core)
    expect(created).toMatchObject({
      plain: { persistent: false },
      policy: { ok: true, saved: true },
      session: { persistent: true, cwd: core },
    })
    await listen(app.page, created.plain.id)
    await app.page.evaluate(
      (id) => window.kelvoOS.terminalWrite(id, 'echo pid-$$\n'),
      created.plain.id,
    )
    await expect.poll(() => app.page.evaluate(() => window.heard)).toMatch(/pid-\d+/)
    const plainShell = Number(/pid-(\d+)/.exec(await app.page.evaluate(() => window.heard!))![1])

    const { id } = created.session
    await listen(app.page, id)
    const loop =
      'for i in $(seq 9999); do echo count-$i; read -t 0.1 word && echo heard-$word; done\n'
    await app.page.evaluate(([id, loop]) => window.kelvoOS.terminalWrite(id, loop), [
      id,
      loop,
    ] as const)
    await expect.poll(() => lastCount(app.page)).toBeGreaterThan(3)
    const before = await lastCount(app.page)

    app.process.kill('SIGKILL')
    await expect.poll(() => isRunning(plainShell)).toBe(false)
    app = await launchApp(core, data)

    const survivors = await app.page.evaluate(() => window.kelvoOS.listTmuxWorkSessions())
    expect(survivors).toMatchObject({ ok: true, sessions: [{ sessionId: id, label: 'Counter' }] })
    const attached = await app.page.evaluate((id) => window.kelvoOS.attachTmuxWorkSession(id), id)
    expect(attached).toEqual({ ok: true, sessionId: id, cwd: core })
    await listen(app.page, id)
    await expect.poll(() => lastCount(app.page)).toBeGreaterThan(before)
    expect(await app.page.evaluate(() => window.heard)).toContain('count-1\r')
    await app.page.evaluate((id) => window.kelvoOS.terminalWrite(id, 'again\r'), id)
    // A reading that ends just then drops the first letters.
    await expect.poll(() => app.page.evaluate(() => window.heard)).toMatch(/heard-\w*\r/)

    expect(await app.page.evaluate((id) => window.kelvoOS.killAllOwned([id]), id)).toEqual({
      ok: true,
      killed: 1,
    })
    expect(await app.page.evaluate(() => window.kelvoOS.listTmuxWorkSessions())).toEqual({
      ok: true,
      sessions: [],
    })
  },
)

test('the feeds of the grid answer from their thread', async () => {
  const [census, usage, tails] = await app.page.evaluate(() =>
    Promise.all([
      window.kelvoOS.agentCensus(),
      window.kelvoOS.cliUsage(),
      window.kelvoOS.sessionTails(),
    ]),
  )
  expect(census).toMatchObject({ ok: true, adopted: [] })
  expect(usage).toEqual({ ok: true, claude: null, codex: null, kimi: null, antigravity: null })
  expect(tails).toMatchObject({ ok: true, tails: {} })
})

testWithTmux('a killed app leaves no client at its work, however much that prints', async () => {
  const tmux = (...args: string[]) =>
    execFileSync('tmux', ['-L', 'orrelin-os', ...args], {
      env: { ...process.env, TMUX_TMPDIR: data },
      encoding: 'utf8',
    })
  const { id } = await app.page.evaluate((root) => window.kelvoOS.terminalCreate(root), core)
  await listen(app.page, id)
  await app.page.evaluate((id) => window.kelvoOS.terminalWrite(id, 'yes much\n'), id)
  await expect.poll(() => app.page.evaluate(() => window.heard)).toContain('much\r\nmuch')
  expect(tmux('list-clients')).not.toBe('')

  app.process.kill('SIGKILL')
  await expect.poll(() => tmux('list-clients')).toBe('')
  expect(tmux('list-sessions')).toContain(id)
})
