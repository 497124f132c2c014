import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { type AllowlistEntry, createAllowlist } from '../src/main/operations/allowlist.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median } from './figure.ts'
import { timeOpening } from './openings.ts'

const OPENINGS = 5
const NOTIFICATIONS = 200
const RUNS = 150
const RISKS = 50
const TICKS = 12

export async function run(): Promise<Figure[]> {
  const app = await startRealApp()
  try {
    fillCore(app.core)
    const { page } = app
    await enterWorkbench(page)
    const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
    return [
      {
        name: `Opening the inbox with ${NOTIFICATIONS} rows`,
        value: await measureInbox(page),
        unit: 'ms',
        limit: 100,
      },
      {
        name: `Opening the runs with ${RUNS} of them`,
        value: await measureView(
          page,
          button('Automation Runs'),
          '[data-view="runs"] li strong',
          RUNS,
        ),
        unit: 'ms',
        limit: 100,
      },
      {
        name: `Opening the security page with ${RISKS} risks`,
        value: await measureView(
          page,
          button('Security'),
          '[data-panel="risk"] [aria-controls]',
          RISKS,
        ),
        unit: 'ms',
        limit: 100,
      },
      await measureTicks(app),
    ]
  } finally {
    await app.stop()
  }
}

function fillCore(core: string): void {
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(core, path)), { recursive: true })
    writeFileSync(join(core, path), text)
  }
  const lines = (count: number, row: (index: number) => object) =>
    Array.from({ length: count }, (_, index) => `${JSON.stringify(row(index))}\n`).join('')
  const ts = new Date().toISOString()
  const summary = 'What came of it, told in a sentence as long as such sentences are.'
  write(
    '.orrelin/notifications/feed.jsonl',
    lines(NOTIFICATIONS, (index) => ({
      ts,
      title: `Decision ${index}`,
      body: summary,
      requiresApproval: true,
      gate: 'external-send',
    })),
  )
  write(
    '.orrelin/runs/runs.jsonl',
    lines(RUNS, (index) => ({
      ts,
      automation: `Automation ${index}`,
      agent: 'oskin',
      status: 'completed',
      gates: ['money'],
      summary,
      executed: [{ type: 'mail.send', dryRun: true }],
    })),
  )
  const findings = Array.from({ length: RISKS }, (_, index) => ({
    severity: 'high',
    title: `Finding ${index}`,
    evidence: summary,
  }))
  write('orrelin-mind/runtime/security/daily-audit-findings.json', JSON.stringify({ findings }))
}

async function measureInbox(page: Page): Promise<number> {
  await openView(page, 'Tasks')
  await page.getByText(`${NOTIFICATIONS} events`).waitFor()
  const fold = page.locator('section[aria-label="Notifications"] > button')
  const times: number[] = []
  for (let count = 0; count < OPENINGS; count += 1) {
    times.push(await timeOpening(fold, '[aria-label="Needs you"] li', NOTIFICATIONS))
    await fold.click()
  }
  return median(times)
}

/** The first of the openings brings the data. */
async function measureView(page: Page, opener: Locator, rows: string, count: number) {
  const times: number[] = []
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    await page.getByRole('button', { name: 'Settings', exact: true }).first().click()
    await opener.waitFor()
    times.push(await timeOpening(opener, rows, count))
    await page.keyboard.press('Control+w')
    await page.locator(rows).first().waitFor({ state: 'detached' })
  }
  return median(times)
}

/** What looking at the machine costs it: the app and its page, beside the bare commands. */
async function measureTicks({ page, core, process: app }: RealApp): Promise<Figure> {
  const commands = createAllowlist({ CORE_ROOT: core, APP_ROOT: core }).filter(
    ({ isPolled }) => isPolled,
  )
  const look = (times: number) =>
    page.evaluate(
      async ([ids, times]) => {
        for (let tick = 0; tick < times; tick += 1) {
          await Promise.all(ids.map((id) => window.kelvoOS.runCommand(id)))
        }
      },
      [commands.map(({ id }) => id), times] as const,
    )
  // The first one leaves its records.
  await look(1)
  const before = processorTime(app.pid!)
  await look(TICKS)
  const inApp = processorTime(app.pid!) - before
  return {
    name: 'Processor time of a look at the machine, beside its bare commands',
    value: inApp / TICKS,
    unit: 'ms',
    yardstick: (await runBare(commands)) / TICKS,
    limit: 1.3,
  }
}

/** From a script that does nothing else. */
async function runBare(commands: readonly AllowlistEntry[]): Promise<number> {
  const script = `
    const { execFile } = require('node:child_process')
    const commands = ${JSON.stringify(commands.map(({ command, args }) => [command, args]))}
    const run = ([command, args]) => new Promise((done) => execFile(command, args, done))
    process.on('message', async () => {
      for (let tick = 0; tick < ${TICKS}; tick += 1) await Promise.all(commands.map(run))
      process.send('done')
    })
    process.send('ready')`
  const plain = spawn(process.execPath, ['-e', script], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
  try {
    await once(plain, 'message')
    const before = processorTime(plain.pid!)
    plain.send('go')
    await once(plain, 'message')
    return processorTime(plain.pid!) - before
  } finally {
    plain.kill()
  }
}

/** In milliseconds, of a process and all below it, those that have ended included. */
function processorTime(pid: number): number {
  const listing = execFileSync('ps', ['-ax', '-o', 'pid=,ppid='], { encoding: 'utf8' })
  const parents = new Map(
    listing
      .trim()
      .split('\n')
      .map((line) => line.trim().split(/\s+/).map(Number) as [number, number]),
  )
  const isBelow = (each: number): boolean =>
    each === pid || (each > 1 && isBelow(parents.get(each) ?? 0))
  const ticks = [...parents.keys()].filter(isBelow).map(clockTicks)
  return ticks.reduce((sum, time) => sum + time, 0) * 10
}

function clockTicks(pid: number): number {
  try {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ')
    // Its own time and that of its ended children, each in user and system mode.
    return fields.slice(11, 15).reduce((sum, field) => sum + Number(field), 0)
  } catch {
    return 0
  }
}
