import type { Client } from 'pg'
import type { Page } from 'playwright-core'
import { type Figure, median, timed } from './figure.ts'
import { measureTasksPage } from './tasks-page.ts'
import { measureMessages, measurePolls, measureTeamStates } from './team.ts'
import { withTeamTasks } from './team-tasks.ts'

const ROUNDS = 25

export function run(): Promise<Figure[]> {
  return withTeamTasks(async ({ page }, database) => [
    await measureList(page, database),
    await measureChange(page, database),
    await measureMessages(page, database),
    await measureTeamStates(database),
    ...(await measureTasksPage(page)),
    await measurePolls(page, database),
  ])
}

/** The list and the bare query take turns, so that a busy machine slows them alike. */
async function measureList(page: Page, database: Client): Promise<Figure> {
  const bare: number[] = []
  const listed: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    bare.push(await timed(() => database.query('select * from orrelin.tasks')))
    listed.push(
      await page.evaluate(async () => {
        const started = performance.now()
        const { backend, tasks } = await window.kelvoOS.tasksList(undefined, { includeDone: true })
        if (backend !== 'supabase' || tasks.length !== 2000) throw new Error('Tasks are missing')
        return performance.now() - started
      }),
    )
  }
  return {
    name: 'List 2,000 tasks, from the page and back, beside the bare query',
    value: median(listed),
    unit: 'ms',
    yardstick: median(bare),
    // The tasks are a megabyte of JSON, which takes Chromium longer than the database took to read them.
    limit: 4,
  }
}

async function measureChange(page: Page, database: Client): Promise<Figure> {
  const { rows } = await database.query('select id from orrelin.tasks where due is null limit 1')
  const id: string = rows[0].id
  const bare: number[] = []
  const changed: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    bare.push(
      await timed(async () => {
        await database.query("select id from orrelin.tenants where slug = 'orrelin'")
        await database.query('update orrelin.tasks set title = $1 where id = $2 returning *', [
          `Bare ${round}`,
          id,
        ])
      }),
    )
    changed.push(
      await page.evaluate(
        async ([task, title]) => {
          const { taskGet, taskUpdate } = window.kelvoOS
          const ifUpdatedAt = (await taskGet(undefined, task)).task?.updated_at
          const started = performance.now()
          const { ok } = await taskUpdate(undefined, task, { title }, { ifUpdatedAt })
          if (!ok) throw new Error('The task was not changed')
          return performance.now() - started
        },
        [id, `Changed ${round}`] as const,
      ),
    )
  }
  return {
    name: 'Change a task, from the page and back, beyond its two bare statements',
    value: median(changed) - median(bare),
    unit: 'ms',
    limit: 2,
  }
}
