import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { type Client, types } from 'pg'
import type { Page } from 'playwright-core'
import type { Database } from '../src/main/database/index.ts'
import { createEngineClient } from '../src/main/engine-client.ts'
import { createLocalTaskStore } from '../src/main/tasks/local-tasks.ts'
import { createSharedTaskStore } from '../src/main/tasks/tasks-db.ts'
import { createStateGatherer } from '../src/main/team/gather-state.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type Figure, median } from './figure.ts'
import { longestFrame } from './tasks-page.ts'

const MESSAGES = 40
const STATES = 6
const MAIN_FOLDER = join(process.cwd(), 'dist', 'main')

const FORTY_OWNERS = `
  insert into orrelin.team_members (id, tenant_id, name)
  select 'm' || number, tenants.id, 'Member ' || number
  from orrelin.tenants, generate_series(1, 31) as number where slug = 'orrelin'`

/** A program inserts messages; a client that only listens hears of them too. */
export async function measureMessages(page: Page, database: Client): Promise<Figure> {
  const bare: number[] = []
  database.on('notification', () => bare.push(Date.now()))
  await database.query('listen orrelin_messages')
  await page.evaluate(() => {
    const { onTeamChatEvent, onTeamChatStatus, chatTeamList } = window.kelvoOS
    const heard: number[] = []
    onTeamChatEvent(() => heard.push(Date.now()))
    const live = new Promise<void>((resolve) =>
      onTeamChatStatus((status) => status.live && resolve()),
    )
    Object.assign(window, { heard })
    return chatTeamList().then(() => live)
  })
  for (let count = 1; count <= MESSAGES; count += 1) {
    await database.query(
      `insert into orrelin.messages (id, tenant_id, room, author_name, body)
      select gen_random_uuid(), id, 'boardroom', 'Bench', 'Hello' from orrelin.tenants
      where slug = 'orrelin'`,
    )
    await wait(30)
  }
  const heard = await page.evaluate(() => (window as unknown as { heard: number[] }).heard)
  if (heard.length !== MESSAGES || bare.length !== MESSAGES) throw new Error('Messages are missing')
  return {
    name: "A message of another program, from a bare client's notice to the page's",
    value: median(heard.map((time, at) => time - bare[at]!)),
    unit: 'ms',
    limit: 20,
  }
}

/** Gathers the team's state in this process, as the main process does. */
export async function measureTeamStates(database: Client): Promise<Figure> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-')))
  const { ORRELIN_CORE } = process.env
  // The engine's process alone doesn't keep this one running.
  const awake = setInterval(() => {}, 1000)
  try {
    mkdirSync(join(folder, 'workspace'))
    const core = createFixtureCore(join(folder, 'workspace', 'core'), { size: 'large' })
    process.env.ORRELIN_CORE = core
    const askEngine = createEngineClient(
      { MAIN_FOLDER, ENGINE_DIR: join(MAIN_FOLDER, 'engine'), CORE_ROOT: core },
      () => null,
    )
    const stores = {
      shared: createSharedTaskStore({ query: queryAsApp(database) }, () => []),
      local: createLocalTaskStore(join(folder, 'tasks.json')),
    }
    const gatherTeamState = createStateGatherer(stores, {
      readFiles: () => askEngine('teamFiles'),
      readSignals: () => askEngine('teamSignals'),
    })
    const blocks: number[] = []
    for (let count = 0; count < STATES; count += 1) {
      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      const { status, alerts, summary } = await gatherTeamState()
      delay.disable()
      blocks.push(delay.max / 1e6)
      if (status.tasks !== 'supabase' || summary.openTasks !== 1500 || alerts.length < 16) {
        throw new Error('The state of the team is incomplete')
      }
      await wait(100)
    }
    return {
      name: 'Longest block of the main process by a team state, a large Core and 2,000 tasks',
      // Other programs on the machine can only add to it.
      value: Math.min(...blocks),
      unit: 'ms',
      limit: 20,
    }
  } finally {
    if (ORRELIN_CORE === undefined) delete process.env.ORRELIN_CORE
    else process.env.ORRELIN_CORE = ORRELIN_CORE
    clearInterval(awake)
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Reads timestamps as ISO text, as the app's own connections do. */
function queryAsApp(database: Client): Database['query'] {
  const isoText = (moment: string) => new Date(moment).toISOString()
  const getTypeParser: typeof types.getTypeParser = (type, format) =>
    type === types.builtins.TIMESTAMPTZ ? isoText : types.getTypeParser(type, format)
  return async (text, values) =>
    (await database.query({ text, values, types: { getTypeParser } })).rows
}

export async function measurePolls(page: Page, database: Client): Promise<Figure> {
  await database.query(FORTY_OWNERS)
  await page.reload()
  await openView(page, 'Tasks')
  await page.getByRole('button', { name: 'Team roster and workload' }).click()
  const count = (name: RegExp) => page.getByRole('button', { name }).count()
  await page.getByRole('heading', { name: 'Owners' }).waitFor()
  await wait(1000)
  const shown = [await count(/open workload drawer$/), await count(/^Snooze 24 hours/)]
  if (shown.join() !== '40,16') throw new Error(`Shown are ${shown} owners and alerts`)
  const frames: number[] = []
  for (let round = 0; round < 2; round += 1) frames.push(await longestFrame(page))
  return {
    name: 'Longest frame while polls bring nothing new, 40 owners and 16 alerts shown',
    // Other programs on the machine can only add to it.
    value: Math.min(...frames),
    unit: 'ms',
    limit: 50,
  }
}
