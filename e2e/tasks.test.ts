import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import {
  hasTestDatabase,
  startTestDatabase,
  type TestDatabase,
} from '../stand-ins/database/server.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { type GoogleStandIn, startGoogleStandIn } from '../stand-ins/google.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

describe.skipIf(!hasTestDatabase)("the team's tasks (needs PostgreSQL)", () => {
  const credentials = mkdtempSync(join(tmpdir(), 'orrelin-credentials-'))
  let database: TestDatabase
  let google: GoogleStandIn
  let app: RealApp

  beforeAll(async () => {
    // Both servers come first because the database's address and certificate go into the secrets,
    // and Google's address into the environment.
    database = await startTestDatabase()
    google = await startGoogleStandIn()
    const secrets = {
      'orrelin-supabase.json': { pgUrl: database.url, caCert: database.authority },
      'credentials.json': { googleTasks: { clientId: 'id', clientSecret: 'secret' } },
      'google-tasks-token.json': { refresh_token: 'again' },
    }
    for (const [name, secret] of Object.entries(secrets)) {
      writeFileSync(join(credentials, name), JSON.stringify(secret))
    }
    // Has to be set before the app starts, since startRealApp gets no environment of its own here.
    vi.stubEnv('ORRELIN_CREDS_DIR', credentials)
    vi.stubEnv('ORRELIN_GOOGLE_API', google.address)
    app = await startRealApp()
    await enterWorkbench(app.page)
  })
  // The app stops before the servers it talks to. The question marks let this run when a start has
  // failed halfway.
  afterAll(async () => {
    vi.unstubAllEnvs()
    await app?.stop()
    google?.stop()
    await database?.stop()
    rmSync(credentials, { recursive: true, force: true })
  })

  test('are shared and in the calendar, and go on from this machine without the database', async () => {
    const { page } = app
    // The calendar shows only what is still to come.
    const due = new Date(Date.now() + 7 * 86_400_000).toISOString().slice(0, 10)
    const added = await page.evaluate(
      (date) => window.kelvoOS.taskAdd(undefined, { title: 'Send the offer', due: date }),
      due,
    )
    expect(added).toMatchObject({
      ok: true,
      backend: 'supabase',
      task: { title: 'Send the offer' },
    })
    // The event may arrive after taskAdd has answered, so it is polled.
    await expect.poll(() => google.shown().length).toBe(1)
    expect(google.shown()).toMatchObject([{ summary: '□ Send the offer', start: { date: due } }])
    // The page has it in the queue already.
    const calendar = await page.evaluate(() => window.kelvoOS.getTasksCalendar())
    // The status 'ok' tells this empty list from one that is empty because the calendar failed.
    expect(calendar).toMatchObject({ calendar: { status: 'ok', items: [] } })

    await openView(page, 'Tasks & Calendar')
    await page.getByRole('button', { name: 'Open details for Send the offer' }).click()
    const notes = page.getByRole('textbox', { name: 'Notes', exact: true })
    await notes.fill('Typed in the tunnel')

    // The note has been typed but not saved at this point, so the outage strikes an open change.
    await database.stop()
    await page.getByRole('button', { name: 'Refresh', exact: true }).click()
    await page.getByText('tasks are back as soon as their database answers').waitFor()
    await page.getByText('Not saved: the team’s database').waitFor()
    expect(await notes.inputValue()).toBe('Typed in the tunnel')

    const list = () => page.evaluate(() => window.kelvoOS.tasksList())
    // The local list starts out empty: the team's task must not turn up in it as if it were this
    // machine's own.
    expect(await list()).toMatchObject({ ok: true, backend: 'local', tasks: [] })
    const caught = await page.evaluate(() =>
      window.kelvoOS.taskAdd(undefined, { title: 'Written on the train' }),
    )
    expect(caught).toMatchObject({ ok: true, backend: 'local', fallbackReason: expect.any(String) })
    expect(await list()).toMatchObject({ tasks: [{ title: 'Written on the train' }] })
  })
})
