import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median } from './figure.ts'
import { timeOpening } from './openings.ts'

const OPENINGS = 5
const NOTIFICATIONS = 200
/** How many questions the inbox draws at first. The rest come on demand. */
const QUESTIONS_DRAWN = 100
const RUNS = 150
const RISKS = 50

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
    times.push(await timeOpening(fold, '[aria-label="Needs you"] li', QUESTIONS_DRAWN))
    await fold.click()
  }
  return median(times)
}

/** Times the openings of a view, the first of which also brings the data. */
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
