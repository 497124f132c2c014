/*
 * Checks how the console treats an operator's decisions and reviews, comparing the page with the
 * files in the core folder. Other parties are played by changing a record or document after the
 * page has read it and before a button is pressed. The app is shared and the order matters: the
 * inbox opened by the first test serves the next two, and the rules added to the canon by the
 * review test are looked for again later. The last test counts the entries in the command log.
 */
import { execFileSync } from 'node:child_process'
import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { addStandInRunner } from '../stand-ins/stand-in-runner.ts'

/**
 * Relative to the core folder and with forward slashes, so that it serves as a path and also
 * equals the name that git prints.
 */
const CANON = 'orrelin-mind/canon/global/security.md'

let app: RealApp
let page: Page

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  await enterWorkbench(page)
})
// `app` has no value if the start failed.
afterAll(() => app?.stop())

/**
 * A string matches any heading that contains it. To tell a title without a count from `Automation
 * Runs · 1 to approve`, pass a pattern with both ends fixed.
 */
const heading = (name: string | RegExp) => page.getByRole('heading', { name }).first().waitFor()

/**
 * Announcements for screen readers need not be visible, so it is enough that the text is in the
 * document.
 */
const spoken = (text: string | RegExp) =>
  page.getByRole('status').getByText(text).waitFor({ state: 'attached' })

test('a decision in the inbox stands at once, and is taken back when it was not written', async () => {
  await openView(page, 'Tasks')
  await page.getByRole('button', { name: /Notifications/ }).click()
  const inbox = page.getByRole('region', { name: 'Notifications' })
  const resolutions = join(app.core, '.orrelin', 'notifications', 'resolutions.jsonl')
  // Nothing can be appended to a folder.
  execFileSync('mkdir', [resolutions])
  await inbox.getByRole('button', { name: 'Approve' }).click()
  await inbox.getByText(/still waits for you: .*resolutions\.jsonl is a folder/).waitFor()
  // With the folder out of the way the file can be created. That the same request can now be
  // rejected shows that the failed approval settled nothing.
  rmSync(resolutions, { recursive: true })
  await inbox.getByRole('button', { name: 'Reject' }).click()
  await spoken(/^Rejected: /)
  await inbox.getByText('Rejected by you').waitFor()
  // This was the last open request, so its whole section goes.
  await inbox.getByRole('region', { name: 'Needs you' }).waitFor({ state: 'detached' })
  expect(readFileSync(resolutions, 'utf8')).toContain('"action":"reject","gate":"external-send"')
})

test('a double click decides on one notification, though its twin for another sum moves up', async () => {
  // Both rows share time and title and differ in the sum alone, so nothing else can tell them
  // apart.
  const ts = new Date().toISOString()
  const ask = (body: string) =>
    `${JSON.stringify({ ts, title: 'Pay', body, requiresApproval: true })}\n`
  appendFileSync(
    join(app.core, '.orrelin/notifications/feed.jsonl'),
    ask('90000 EUR') + ask('100 EUR'),
  )
  const inbox = page.getByRole('region', { name: 'Notifications' })
  await inbox.getByRole('button', { name: 'Refresh' }).click()
  // Waits for a second button, so that both requests are on the page before the double click.
  await inbox.getByRole('button', { name: 'Approve' }).nth(1).waitFor()
  // The first click settles the upper request, and its twin can move under the pointer before the
  // second click lands. That click must not approve it: one button is left, and of the two newest
  // items just the first has a resolution.
  await inbox.getByRole('button', { name: 'Approve' }).first().dblclick()
  await spoken('Approved: Pay')
  await inbox.getByText('Approved by you').waitFor()
  expect(await inbox.getByRole('button', { name: 'Approve' }).count()).toBe(1)
  const { items } = await page.evaluate(() => window.kelvoOS.getWorkspaceNotifications(2))
  expect(items.map(({ resolution }) => resolution?.action)).toEqual(['approve', undefined])
})

test('a request that somebody else decided shows who did, and takes no other answer', async () => {
  // The feed row names this record through its `approvalId`. It is written first, so the page
  // finds it pending when it reads the row.
  const record = join(app.core, '.orrelin/approvals/rent.json')
  const row = { id: 'rent', title: 'Rent', approvalId: 'rent', requiresApproval: true }
  writeFileSync(record, '{"status":"pending"}')
  appendFileSync(
    join(app.core, '.orrelin/notifications/feed.jsonl'),
    `${JSON.stringify({ ...row, ts: new Date().toISOString() })}\n`,
  )
  const inbox = page.getByRole('region', { name: 'Notifications' })
  await inbox.getByRole('button', { name: 'Refresh' }).click()
  const rent = inbox.getByRole('listitem').filter({ hasText: 'Rent' })
  await rent.getByText('Awaiting approval').waitFor()
  // The page still shows the request as open. Pressing Reject now has to bring up the decision
  // already on record, and neither replace it nor credit it to the operator.
  writeFileSync(record, '{"status":"approved","decidedBy":"ops"}')
  await rent.getByRole('button', { name: 'Reject' }).click()
  await inbox.getByText('“Rent” was decided already: Approved · ops.').waitFor()
  await rent.getByText('Approved · ops').waitFor()
  expect(await rent.getByRole('button').count()).toBe(0)
  expect(await rent.getByText('by you').count()).toBe(0)
})

test('a held run is approved in two steps', async () => {
  const runner = addStandInRunner(app.core)
  await openView(page, 'Automation Runs')
  await heading('Automation Runs · 1 to approve')
  await page.getByRole('button', { name: 'Approve', exact: true }).click()
  // The first press merely asks for confirmation, so the runner must not have been told to approve
  // at this point.
  expect(runner.calls().filter(({ args }) => args[0] === '--approve')).toEqual([])
  await page.getByRole('button', { name: 'Confirm approve' }).click()
  await spoken('Approved: Invoice check')
  const card = page.getByRole('article', { name: 'Invoice check' })
  await card.getByText('Recorded: approved').waitFor()
  await heading(/^Automation Runs$/)
  // The pressed button has gone with the decision. The card takes the focus, so that someone
  // working by keyboard keeps their place.
  expect(await card.evaluate((element) => element === document.activeElement)).toBe(true)
  // The decided card stays until the list is loaded anew, and only then does the view say that
  // nothing is waiting.
  await page.getByRole('button', { name: 'Refresh' }).click()
  await page.getByText('No held actions waiting').waitFor()
  expect(runner.calls()).toContainEqual({ args: ['--approve', 'wholesale-reminder'], lane: '' })
})

test('a held run that somebody else decided stays in sight and tells who did', async () => {
  const record = join(app.core, '.orrelin/approvals/clay.json')
  writeFileSync(record, '{"status":"pending","automation":"Clay order"}')
  await page.getByRole('button', { name: 'Refresh' }).click()
  const card = page.getByRole('article', { name: 'Clay order' })
  await card.getByRole('button', { name: 'Deny' }).waitFor()
  // Decided between the loading of the card and the press. Deny must show the other decision and
  // leave no button to try again.
  writeFileSync(record, '{"status":"approved","automation":"Clay order","decidedBy":"ops"}')
  await card.getByRole('button', { name: 'Deny' }).click()
  await card.getByText('Approved · ops').waitFor()
  await card.getByText(/decided already/).waitFor()
  expect(await card.getByRole('button').count()).toBe(0)

  // Makes the same run open again for the second case, in which the record disappears before the
  // press.
  writeFileSync(record, '{"status":"pending","automation":"Clay order"}')
  await page.getByRole('button', { name: 'Refresh' }).click()
  await card.getByRole('button', { name: 'Deny' }).waitFor()
  rmSync(record)
  await card.getByRole('button', { name: 'Deny' }).click()
  await card.getByText('Gone', { exact: true }).waitFor()
  await card.getByText(/record is gone/).waitFor()
  expect(await card.getByRole('button').count()).toBe(0)
  // The card of a vanished record also stays readable until the next refresh.
  await page.getByRole('button', { name: 'Refresh' }).click()
  await card.waitFor({ state: 'detached' })
})

test('the canon is marked as reviewed and committed alone, unless it changed meanwhile', async () => {
  const canon = join(app.core, CANON)
  await openView(page, 'Security')
  await page.getByRole('button', { name: 'View canon source' }).click()
  const drawer = page.getByRole('region', { name: 'Security canon source' })
  await drawer.getByText('Do not print secrets').waitFor()
  // The drawer has shown the file without this rule. Marking must not write the date into a text
  // that the operator has not seen, so the file has to remain exactly as changed here until it was
  // refreshed.
  const changed = `${readFileSync(canon, 'utf8')}- Lock the kiln room\n`
  writeFileSync(canon, changed)
  await drawer.getByRole('button', { name: 'Mark reviewed today' }).click()
  await drawer.getByRole('button', { name: 'Refresh file' }).click()
  expect(readFileSync(canon, 'utf8')).toBe(changed)
  await drawer.getByText('Lock the kiln room').waitFor()
  await drawer.getByRole('button', { name: 'Mark reviewed today' }).click()
  await drawer.getByRole('button', { name: 'Commit to Core' }).click()
  await drawer.getByText(/^committed .* local only, never pushed$/).waitFor()
  // The first ten characters of the ISO form are the date in UTC, such as `2026-06-07`. The whole
  // file is compared below, so the date is the one thing that marking may change.
  const today = new Date().toISOString().slice(0, 10)
  expect(readFileSync(canon, 'utf8')).toBe(changed.replace('2026-06-07', today))
  const files = execFileSync('git', ['show', '--name-only', '--format=%s'], { cwd: app.core })
  // The subject and a single path: the canon is the one file in the commit.
  expect(files.toString().trim().split(/\n+/)).toEqual(['security: mark canon reviewed', CANON])
})

test('a changed posture is told, and an answered risk or tour leaves the keys in its panel', async () => {
  await page.getByRole('button', { name: 'Don’t show again' }).first().press('Enter')
  // Tells in which panel the focus is. When a focused button is removed, browsers fall back to the
  // body, which lies outside every panel and gives undefined here.
  const focusedPanel = () =>
    page.evaluate(() => document.activeElement?.closest<HTMLElement>('[data-view]')?.dataset.view)
  await expect.poll(focusedPanel).toBe('security')
  const risks = page.getByRole('region', { name: 'Risk Queue' })
  await risks.getByRole('button', { name: 'Google OAuth client missing' }).click()
  await risks.getByRole('button', { name: 'Acknowledge' }).press('Enter')
  await risks.getByText('1 acknowledged').waitFor()
  // The acknowledged risk took its button along, so its section has to hold the focus.
  expect(await risks.evaluate((element) => element === document.activeElement)).toBe(true)

  appendFileSync(join(app.core, CANON), '- Count the glazes\n')
  // Notices can be short-lived. The waits are set up together with the click, and before it, so
  // that neither notice can come and go unseen.
  const isSaid = (hasText: string) =>
    page.getByRole('status').filter({ hasText }).waitFor({ state: 'attached' })
  // Both notices at once: either may have gone again by the time the other was seen.
  await Promise.all([
    isSaid('Posture changed since last check — '),
    isSaid('Security posture refreshed'),
    page.getByRole('button', { name: 'Refresh security posture' }).click(),
  ])
})

test('a posture that fails to load keeps the last good one, and leaves no trace in the journal', async () => {
  const journal = () =>
    page.evaluate(() => {
      // The page sends what it still holds back.
      window.dispatchEvent(new Event('beforeunload'))
      return window.kelvoOS.readPageState('orrelin.security.history.v1')
    })
  // The main process may still be writing what was recorded last.
  await expect.poll(journal).toContain('"hardRulesCount":5')
  // Taken after the poll has found the record of the refresh before. Otherwise a late write of
  // that record would look like a trace of the failed load.
  const before = await journal()
  // Without its file the posture cannot be loaded. The rule looked for below was in that file, so
  // it can come only from the last good posture.
  rmSync(join(app.core, CANON))
  await page.getByRole('button', { name: 'Refresh security posture' }).click()
  await page.getByText(/Security refresh failed .* showing the last good posture/).waitFor()
  await page.getByRole('button', { name: 'Lock the kiln room' }).waitFor()
  expect(await journal()).toBe(before)
})

test('the health view tells the load, and leaves one record a command', async () => {
  await openView(page, 'System Health')
  await page.getByText(/^1-min load/).waitFor()
  const log = join(app.core, 'orrelin-mind/runtime/kelvo/workbench-command-log.jsonl')
  // Counts how often the title occurs: text with two occurrences splits into three parts, and one
  // less gives 2. The file is read afresh at each call.
  const records = () => readFileSync(log, 'utf8').split('Top CPU processes').length - 1
  expect(records()).toBe(2)
  // The command is run directly this time, past the buttons of the view, and the count must stay
  // at two.
  await page.evaluate(() => window.kelvoOS.runCommand('healthCpuHogs'))
  expect(records()).toBe(2)
})
