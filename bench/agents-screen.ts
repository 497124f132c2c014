import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { BINDING_NAME } from '../src/host/wire.ts'
import { AGENT_PERSONAS } from '../src/renderer/personas/catalogue.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median, quantile } from './figure.ts'
import { openFresh, timeOpening } from './openings.ts'
import { measureKeys } from './presses.ts'

const SESSIONS = 500
const OPENINGS = 5
const LEFT_OPEN_MS = 5000
const HOUR_MS = 3_600_000

const CARD = '[data-agent-card]'

export async function run(): Promise<Figure[]> {
  const app = await startRealApp()
  try {
    const { page } = app
    writeSessions(app.core)
    await enterWorkbench(page)
    await wait(1000)
    const rosters: number[] = []
    const profiles: number[] = []
    for (let count = 0; count < OPENINGS; count += 1) {
      rosters.push(await openFresh(page, 'Agents', CARD, AGENT_PERSONAS.length))
      // The saved sessions have arrived when their number shows.
      await page
        .getByText(`${Math.ceil(SESSIONS / 8)} saved`)
        .first()
        .waitFor()
      profiles.push(await timeOpening(page.locator(`${CARD} button`).first(), '#agents-sec-work'))
    }
    await page.getByRole('button', { name: 'Back to Agents' }).click()
    const keys = await typeInSearch(page)
    const left = await leaveOpen(page)
    const opening = { unit: 'ms', limit: 100 }
    return [
      {
        name: `Roster with ${SESSIONS} saved sessions, from the click`,
        value: median(rosters),
        ...opening,
      },
      { name: 'A profile, from the click', value: median(profiles), ...opening },
      {
        name: 'Key to paint in its search, 95th percentile',
        value: quantile(keys, 0.95),
        unit: 'ms',
        limit: 50,
      },
      {
        name: `What it asks for, left open for ${LEFT_OPEN_MS / 1000} s`,
        value: left.requests,
        unit: 'requests',
        limit: 0,
      },
      { name: 'Work of the page meanwhile', value: left.work, unit: 'ms', limit: 30 },
    ]
  } finally {
    await app.stop()
  }
}

function writeSessions(core: string): void {
  const folder = join(core, 'orrelin-mind/runtime/sessions')
  mkdirSync(folder, { recursive: true })
  for (let index = 0; index < SESSIONS; index += 1) {
    const started = new Date(Date.now() - index * HOUR_MS).toISOString()
    const fields = {
      id: `session-${index}`,
      title: `Glaze trials, part ${index}`,
      agent: AGENT_PERSONAS[index % AGENT_PERSONAS.length]!.id,
      surface: 'agent',
      started,
      exit: index % 20 === 0 ? 1 : 0,
    }
    const head = Object.entries(fields).map(([name, value]) => `${name}: ${value}\n`)
    const text = `---\n${head.join('')}---\n${'We went on with the glaze.\n'.repeat(200)}`
    writeFileSync(join(folder, `session-${String(index).padStart(4, '0')}.md`), text)
  }
}

async function typeInSearch(page: Page): Promise<number[]> {
  await page.getByRole('searchbox').focus()
  const word = [...'research', ...Array.from({ length: 8 }, () => 'Backspace')]
  return measureKeys(page, [...word, ...word])
}

/** What the open screen costs. Requests of the workbench around it don't count. */
async function leaveOpen(page: Page): Promise<{ requests: number; work: number }> {
  const session = await page.context().newCDPSession(page)
  await wait(2000)
  let requests = 0
  session.on('Runtime.bindingCalled', ({ payload }) => {
    if (/listSessions|getMind|agentChat|AgentSkills|agentAutomations|claudeAuth/.test(payload)) {
      requests += 1
    }
  })
  await session.send('Runtime.enable')
  await session.send('Runtime.addBinding', { name: BINDING_NAME })
  await session.send('Performance.enable')
  const workDone = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await workDone()
  await wait(LEFT_OPEN_MS)
  const work = (await workDone()) - before
  // A request on purpose: unless it is heard, the count says nothing.
  await page.getByRole('button', { name: 'Refresh sessions' }).click()
  await wait(200)
  if (requests === 0) throw new Error('Requests were not heard')
  await session.detach()
  return { requests: requests - 1, work }
}
