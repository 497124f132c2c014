import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import {
  hasTestDatabase,
  startTestDatabase,
  type TestDatabase,
} from '../stand-ins/database/server.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { createStandInAgents } from '../stand-ins/stand-in-agents.ts'

/**
 * One owner is written in three ways: with the id 'penfra', with the id 'agent:penfra', and with
 * no id but the name 'penfra'. The page must count them as one. The rows are joined to the tenant
 * by its slug, so if that tenant were absent, nothing would be inserted and no error raised.
 */
const PEOPLE_AND_TASKS = `
  insert into orrelin.team_members (id, tenant_id, name)
  select member.id, tenants.id, member.name from orrelin.tenants,
    (values ('m1', 'Ines'), ('agent:penfra', 'Penfra')) as member (id, name)
  where slug = 'orrelin';
  insert into orrelin.tasks (tenant_id, title, assignee_id, assignee_name, status, due)
  select tenants.id, task.title, task.id, task.name, task.status, task.due from orrelin.tenants,
    (values
      ('Pay the printer', 'penfra', 'Penfra', 'open', '2026-01-01'),
      ('Send the invoice', 'agent:penfra', 'Penfra', 'blocked', null),
      ('Ask for the total', null, 'penfra', 'open', null),
      ('Order clay', 'm1', 'Ines', 'open', '2026-01-02')
    ) as task (title, id, name, status, due)
  where slug = 'orrelin'`

describe.skipIf(!hasTestDatabase)('the team (needs PostgreSQL)', () => {
  const credentials = mkdtempSync(join(tmpdir(), 'orrelin-credentials-'))
  const agents = createStandInAgents()
  let database: TestDatabase
  let apps: RealApp[] = []

  // Reads database.url, so it can be called only after the database has started. Both apps get the
  // same credentials folder and address, which is what makes them one team.
  async function startApp(): Promise<RealApp> {
    const environment = {
      ...agents.environment,
      ORRELIN_CREDS_DIR: credentials,
      ORRELIN_PG_URL: database.url,
    }
    const app = await startRealApp('inherit', environment)
    await enterWorkbench(app.page)
    return app
  }

  beforeAll(async () => {
    // The printed question is what the chat test waits for later.
    agents.play('claude', [{ print: 'Which total?' }, { hang: true }])
    database = await startTestDatabase()
    writeFileSync(join(credentials, 'supabase-ca.pem'), database.authority)
    // People and tasks are there before either app starts, so the first reading finds them.
    await database.run(PEOPLE_AND_TASKS)
    apps = await Promise.all([startApp(), startApp()])
  })
  afterAll(async () => {
    // The list is empty until both apps have started, so this also works after a failed start.
    await Promise.all(apps.map((app) => app.stop()))
    await database?.stop()
    agents.remove()
    rmSync(credentials, { recursive: true, force: true })
  })

  test('talks in one room, whose outages it survives', async () => {
    const rooms = await Promise.all(apps.map(({ page }) => openRoom(page)))
    const [here, there] = rooms as [Page, Page]
    const isLive = (page: Page) => page.getByText('live', { exact: true }).waitFor()
    // Both rooms must be connected before the first message, or the test would begin with the
    // state it means to bring about later.
    await Promise.all(rooms.map(isLive))

    await say(here, 'The kiln is free')
    await there.getByRole('log').getByText('The kiln is free').waitFor()

    await database.interrupt()
    await here.getByText('The team’s database doesn’t answer').waitFor()
    await say(here, 'Written in the dark')
    // Narrowed to this one message, so that a mark on another can't satisfy the check.
    const waiting = here.getByRole('article').filter({ hasText: 'Written in the dark' })
    await waiting.getByText('only on this machine').waitFor()

    await database.restart()
    await Promise.all(rooms.map(isLive))
    // Nobody sends the message again: the app that held it has to deliver it once the database is
    // back.
    await there.getByRole('log').getByText('Written in the dark').waitFor()
    await say(there, 'Back again')
    await here.getByRole('log').getByText('Back again').waitFor()
    // The full list shows the order, and also that the message sent late appears once and not
    // twice.
    expect(await here.getByRole('log').locator('p').allInnerTexts()).toEqual([
      'The kiln is free',
      'Written in the dark',
      'Back again',
    ])
    expect(await here.getByText('only on this machine').count()).toBe(0)
  })

  test('gives back what the database refuses', async () => {
    const [{ page }] = apps as [RealApp]
    // PostgreSQL checks the rows that exist when a constraint is added; none of the earlier
    // messages begins with 'Rude', so it is accepted.
    await database.run(
      "alter table orrelin.messages add constraint polite check (body not like 'Rude%')",
    )
    // With the database away the message is kept on this machine first, so the refusal comes only
    // with the later delivery, when the writer has moved on.
    await database.interrupt()
    await say(page, 'Rude in the dark')
    await page.getByRole('article').getByText('only on this machine').waitFor()
    await database.restart()
    const refused = page.getByRole('article').filter({ hasText: 'refuses this message' })
    await refused.getByRole('button', { name: 'Edit' }).click()
    const field = page.getByRole('textbox', { name: 'Message to the team' })
    expect(await field.inputValue()).toBe('Rude in the dark')
    // The text is back in the field, so the refused copy has to leave the room.
    await expect.poll(() => refused.count()).toBe(0)
    await field.fill('')
  })

  test('is one page, worked by keys', async () => {
    const { page } = apps[0]!
    const focused = () =>
      page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')
    await openView(page, 'Tasks')
    await page.getByRole('button', { name: 'Team roster and workload' }).click()

    const alerts = page.getByRole('article', { name: /^critical alert from tasks/ })
    // The alerts must have loaded before the button is pressed, so that there is one to take the
    // focus.
    await alerts.first().waitFor()
    await page.getByRole('button', { name: /^Alerts: / }).click()
    await expect.poll(focused).toContain('Pay the printer')
    // The notice shows for a moment only.
    await Promise.all([
      page.getByText('Rescheduled to tomorrow: Pay the printer').waitFor(),
      page.keyboard.press('2'),
    ])
    // The rescheduled task is no longer critical, so the focus passes to the next alert instead of
    // being lost.
    await expect.poll(focused).toContain('Order clay')

    // An agent, a seat and a name are one owner, whose drawer holds what the card has counted.
    const card = page.getByRole('button', { name: 'Penfra, agent, open workload drawer' })
    expect(await card.count()).toBe(1)
    await card.press('Enter')
    const drawer = page.getByRole('dialog', { name: 'Penfra — open work' })
    const rows = drawer.getByRole('article')
    // The blocked task comes first, then the one with a due day, then the one without.
    await expect
      .poll(() => rows.locator('strong').allInnerTexts())
      .toEqual(['Send the invoice', 'Pay the printer', 'Ask for the total'])

    // Somebody else changes it between the reading and the press.
    await database.run("update orrelin.tasks set notes = 'New' where title = 'Send the invoice'")
    // The drawer may still hold the task as it was before the note changed. The focus on the next
    // row's button shows that this one has left the list all the same.
    await drawer.getByRole('button', { name: 'Mark done — Send the invoice' }).press('Enter')
    await expect.poll(focused).toBe('Mark done — Pay the printer')
    await page.keyboard.press('Escape')
    // Closing the drawer gives the focus back to the card that opened it.
    await expect.poll(focused).toContain('Penfra, agent')
    await page.keyboard.press('?')
    await page.getByRole('dialog', { name: 'How Team works' }).waitFor()
    await page.keyboard.press('Escape')
  })

  test('leads to the tasks above it, and to what was said in a chat', async () => {
    const { page } = apps[0]!
    const widthOf = async (region: string) =>
      (await page.getByRole('region', { name: region, exact: true }).boundingBox())!.width
    expect(await widthOf('Team')).toBeGreaterThan(await widthOf('Task queue'))

    await page.getByRole('button', { name: /^Open work: / }).click()
    await page.getByRole('button', { name: 'Open in Tasks', exact: true }).click()
    // The focus has to land on a task row, so the keys for tasks work at once.
    await page.locator('[data-task-row]:focus').waitFor()

    await page.getByRole('button', { name: 'Chat with Penfra', exact: true }).first().click()
    const chat = page.getByRole('region', { name: 'Chat with Penfra' })
    await chat.getByText('Which total?').first().waitFor()
    await chat.getByRole('button', { name: 'Close Chat' }).click()
    const transcript = page.getByRole('button', { name: /^Open transcript: Agent chat — Penfra/ })
    await transcript.click()
    await page.getByRole('region', { name: /^Transcript: / }).waitFor()
    // The pattern above would accept a longer label. This exact one shows that nothing follows the
    // name.
    expect(await transcript.getAttribute('aria-label')).toBe('Open transcript: Agent chat — Penfra')
  })

  test('is told apart from what only this machine holds', async () => {
    const { page } = apps[0]!
    // The task is added during the outage, so it is held on this machine; after the restart it
    // must stand beside the team's tasks with its mark.
    await database.interrupt()
    await page.evaluate(() => window.kelvoOS.taskAdd(undefined, { title: 'Written on the train' }))
    await database.restart()
    await page.getByRole('button', { name: 'Refresh', exact: true }).first().click()
    const rows = page.locator('[data-task-row]')
    const caught = rows.filter({ hasText: 'only on this machine' })
    await caught.getByText('Written on the train').waitFor()
    // A task held here can still be changed by key, and stays on this machine.
    await caught.press('t')
    await caught.getByText('due today').waitFor()
    expect(await caught.count()).toBe(1)
  })
})

/**
 * Picks the sender before anything is posted. The page stays in the room, and the test of refused
 * messages relies on that: it posts from the first app without opening the room again.
 */
async function openRoom(page: Page): Promise<Page> {
  await openView(page, 'Boardroom')
  await page.getByRole('button', { name: 'Team The humans' }).click()
  await page.getByRole('combobox', { name: 'Posting as' }).selectOption({ label: 'Ines' })
  return page
}

/**
 * Replaces whatever the field holds. It returns once the key is pressed, not once the message is
 * delivered, so callers wait for the message themselves.
 */
async function say(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message to the team' }).fill(text)
  await page.keyboard.press('Enter')
}
