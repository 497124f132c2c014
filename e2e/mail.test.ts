import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { tearOut } from '../stand-ins/drag-tab.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { type GoogleStandIn, startGoogleStandIn } from '../stand-ins/google.ts'
import { openView } from '../stand-ins/open-view.ts'
import { launchApp, type RealApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { claudeReply, createStandInAgents } from '../stand-ins/stand-in-agents.ts'

const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-mail-')))
const core = createFixtureCore(join(folder, 'workspace', 'core'))
const credentials = join(folder, 'credentials')
const agents = createStandInAgents()
let google: GoogleStandIn
let app: Omit<RealApp, 'core'>
let page: Page

async function start(): Promise<void> {
  app = await launchApp(core, join(folder, 'data'), 'inherit', {
    ORRELIN_GOOGLE_API: google.address,
    ORRELIN_CREDS_DIR: credentials,
    ORRELIN_MAIL_DIR: join(folder, 'mail'),
    ...agents.environment,
  })
  page = app.page
}

async function openMail(): Promise<void> {
  await openView(page, 'Mail')
  await page.locator('[data-view="mail"][data-global-active="true"] button').first().waitFor()
}

const rows = () => page.getByRole('listbox', { name: 'Threads' }).getByRole('option')

beforeAll(async () => {
  mkdirSync(credentials)
  const client = { gmail: { clientId: 'id', clientSecret: 'secret' } }
  writeFileSync(join(credentials, 'credentials.json'), JSON.stringify(client))
  google = await startGoogleStandIn()
  await start()
  await enterWorkbench(page)
  await openMail()
})
afterEach(() => {
  google.behavior.mishap = () => undefined
  google.behavior.delayMs = 0
})
afterAll(async () => {
  await app?.stop()
  google?.stop()
  agents.remove()
  await removeFolder(folder)
})

/** Runs the command that the page shows, and consents in place of a browser. */
async function runSetup(command: string): Promise<string> {
  // A desktop of this machine must not open anything.
  const shell = spawn('/bin/sh', ['-c', command], { env: { PATH: '/nowhere', HOME: folder } })
  let output = ''
  for await (const chunk of shell.stdout) {
    const [address] = /http\S+\/auth\?\S+/.exec(output) ?? []
    output += chunk
    const [complete] = /http\S+\/auth\?\S+(?=\n)/.exec(output) ?? []
    if (complete && !address) output += await (await fetch(complete)).text()
  }
  return output
}

test('one command connects mail and calendar, and what is left out breaks neither', async () => {
  for (let letter = 0; letter < 12; letter += 1) google.mail.deliver()
  const command = await page.getByText('mail-setup-oauth').innerText()
  const readCalendar = async () =>
    (await page.evaluate(() => window.kelvoOS.getTasksCalendar())).calendar
  expect(await readCalendar()).toMatchObject({ setupCommand: command })
  const scope = 'https://www.googleapis.com/auth/calendar.events'
  google.behavior.mishap = (request) => {
    if (request !== 'POST /token') return undefined
    google.behavior.mishap = () => undefined
    return [200, { access_token: 'first', refresh_token: 'again', expires_in: 3599, scope }]
  }
  expect(await runSetup(command)).toContain('Gmail was left out.\nGoogle Calendar is connected.')
  expect(await readCalendar()).toMatchObject({ status: 'ok' })

  expect(await runSetup(command)).toContain('Gmail is connected: dana@harbor.example')
  const token = JSON.parse(readFileSync(join(credentials, 'dovan-gmail-token.json'), 'utf8'))
  expect(token).toMatchObject({ refresh_token: 'again', email: 'dana@harbor.example' })

  await page.getByRole('button', { name: 'Check again' }).click()
  await page.getByRole('button', { name: 'Run first sync' }).click()
  await expect.poll(() => rows().count()).toBe(12)
  // Screen readers say which threads are unread.
  expect(await page.getByRole('option', { name: /\bUnread\b/ }).count()).toBe(12)
  const threads = page.getByRole('listbox', { name: 'Threads' })
  expect(await threads.evaluate((list) => list === document.activeElement)).toBe(true)
})

test('the inbox is triaged by single keys, while a sync runs, and every key can be undone', async () => {
  google.behavior.delayMs = 20
  for (let letter = 0; letter < 20; letter += 1) google.mail.deliver()
  const synced = page.evaluate(() => window.kelvoOS.mailSync())
  for (const key of 'jsjxjxjxe') await page.keyboard.press(key)
  await expect.poll(() => rows().count()).toBeLessThanOrEqual(29)
  expect(await synced).toMatchObject({ ok: true, errors: [] })
  const archived = ['thread-00011', 'thread-00010', 'thread-00009']
  const inInbox = () => archived.filter((id) => google.mail.labelsOf(id)!.includes('INBOX'))
  await expect.poll(inInbox).toEqual([])
  expect(google.mail.labelsOf('thread-00012')).toContain('STARRED')
  await expect
    .poll(() => page.evaluate(() => window.kelvoOS.mailList({ label: 'INBOX', limit: 500 })))
    .toMatchObject({ total: 29 })

  await page.keyboard.press('z')
  await page.getByText('Undid: Archived 3 threads').waitFor()
  await expect.poll(inInbox).toEqual(archived)
})

test('a connection that Google has ended is said until the command renews it', async () => {
  google.behavior.mishap = (request) =>
    request === 'POST /token'
      ? [400, { error: 'invalid_grant' }]
      : [401, { error: { message: 'Invalid Credentials' } }]
  // The page hears no more of it than of a sync that runs by itself.
  expect(await page.evaluate(() => window.kelvoOS.mailSync())).toMatchObject({ ok: false })
  await page.reload()
  await openMail()
  const note = page.getByText("Google doesn't accept this connection any more.")
  await note.waitFor()
  const command = await page.getByText('mail-setup-oauth').innerText()
  google.behavior.mishap = () => undefined
  expect(await runSetup(command)).toContain('Gmail is connected')
  await openView(page, 'Agents')
  await openMail()
  await note.waitFor({ state: 'detached' })
})

test('the buttons beside a thread act on it alone, and a held key acts once', async () => {
  const pane = page.getByRole('region', { name: 'Reading pane' })
  const press = (name: string) => pane.getByRole('button', { name }).click()
  const labelsOf = (number: number) => google.mail.labelsOf(`thread-000${number}`)
  await page.getByRole('button', { name: 'Sync now' }).click()
  await expect.poll(() => rows().count()).toBe(32)
  await rows().first().click()
  await page.keyboard.press('x')
  await rows().filter({ hasText: 'Letter 29' }).click()
  await pane.getByRole('heading', { name: 'Letter 29' }).waitFor()
  await page.keyboard.press('1')
  await page.keyboard.press('e')
  await page.getByText('The open thread is not in this list.').waitFor()
  await press('Star (s)')
  await expect.poll(() => labelsOf(29)).toContain('STARRED')
  await press('Trash (#)')
  await expect.poll(() => labelsOf(29)).toContain('TRASH')
  expect(labelsOf(32)).not.toContain('TRASH')

  await page.keyboard.press('5')
  await rows().first().click()
  await hold(page, '#')
  await expect.poll(() => rows().count()).toBe(30)
  await page.keyboard.press('z')
  await expect.poll(() => rows().count()).toBe(31)
})

test('a mail in HTML alone is read as text, and an answer stands below it at once', async () => {
  const html = '<style>b {}</style><table><tr><td>Clay<td><b>12 €</b></table><p>Pay by Friday'
  const headers = [
    { name: 'From', value: 'Kiln <noreply@kiln.example>' },
    { name: 'Reply-To', value: "Pat O'Brien <pat.o'brien@kiln.example>" },
    { name: 'Subject', value: 'Invoice' },
  ]
  const data = Buffer.from(html).toString('base64url')
  google.mail.deliver({ payload: { mimeType: 'text/html', headers, body: { data } } })
  await page.getByRole('button', { name: 'Sync now' }).click()
  await rows().filter({ hasText: 'Invoice' }).click()
  const messages = page.getByRole('region', { name: 'Messages' }).getByRole('article')
  await messages.getByText('Clay · 12 €\n\nPay by Friday').waitFor()

  await page.keyboard.press('r')
  const composer = page.getByRole('region', { name: 'Reply composer' })
  const recipient = composer.getByLabel('To', { exact: true })
  await expect.poll(() => recipient.inputValue()).toBe("pat.o'brien@kiln.example")
  await composer.getByLabel('Message').fill('It is paid.')
  await composer.getByRole('button', { name: 'Send', exact: true }).click()
  await messages.filter({ hasText: 'Sending…' }).getByText('It is paid.').waitFor()
  await page.keyboard.press('z')
  await composer.getByRole('button', { name: 'Discard' }).click()
  await expect.poll(() => messages.count()).toBe(1)
})

test('a letter from a program is answered to nobody, and pasted lines are a list of addresses', async () => {
  google.mail.deliver({ from: 'Mail Delivery System <MAILER-DAEMON>', subject: 'Undelivered' })
  await page.getByRole('button', { name: 'Sync now' }).click()
  const row = rows().filter({ hasText: 'Undelivered' })
  await row.getByText('Mail Delivery System', { exact: true }).click()
  await page.getByRole('region', { name: 'Messages' }).getByText('Words of letter').waitFor()
  await page.keyboard.press('r')
  const composer = page.getByRole('region', { name: 'Reply composer' })
  await composer.getByLabel('Message').fill('Why?')
  await composer.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('Add a recipient.').waitFor()

  const to = composer.getByLabel('To', { exact: true })
  await to.fill('kim@example.com')
  await page.keyboard.press('Home')
  await page.keyboard.press('Enter')
  await page.keyboard.insertText('ann@example.com\nben@example.com\n')
  await page.keyboard.type('to-')
  expect(await to.inputValue()).toBe('ann@example.com, ben@example.com, to-kim@example.com')

  await composer.getByLabel('Message').fill('ann@example.com\nben@example.com\n')
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  await to.fill('kim@example.com')
  await page.keyboard.press('Home')
  await page.keyboard.press('Control+v')
  expect(await to.inputValue()).toBe('ann@example.com, ben@example.com, kim@example.com')
  await page.keyboard.press('Control+z')
  expect(await to.inputValue()).toBe('kim@example.com')
  await composer.getByRole('button', { name: 'Discard' }).click()
})

test('an answer without a word is for whoever is read, while others write in the same thread', async () => {
  const threadId = google.mail.deliver({ from: 'client@example.com', subject: 'Garden wall' })
  await page.getByRole('button', { name: 'Sync now' }).click()
  await rows().filter({ hasText: 'Garden wall' }).click()
  const messages = page.getByRole('region', { name: 'Messages' }).getByRole('article')
  await messages.getByText('client@example.com').waitFor()
  google.mail.deliver({ from: 'boss@example.com', text: 'Between us: worth it?', threadId })
  await page.evaluate(() => window.kelvoOS.mailSync())
  await page.keyboard.press('r')
  const to = page.getByLabel('To', { exact: true })
  await expect.poll(() => to.inputValue()).toBe('client@example.com')

  await page.getByRole('button', { name: 'Sync now' }).click()
  await messages.getByText('Between us').waitFor()
  await expect.poll(() => to.inputValue()).toBe('boss@example.com')

  // What the assistant writes is for whoever was read when it was asked.
  const toBoss = [{ wait: 4000 }, ...claudeReply('Dear boss, no.')]
  agents.play('claude', toBoss, claudeReply('Dear client, yes.'))
  await page.getByRole('button', { name: 'Draft with Oskin' }).click()
  google.mail.deliver({ from: 'client@example.com', text: 'Well?', threadId })
  await page.getByRole('button', { name: 'Sync now' }).click()
  await messages.getByText('Well?').waitFor()
  const message = page.getByLabel('Message', { exact: true })
  await expect.poll(() => message.inputValue()).toBe('Dear boss, no.')
  expect(await to.inputValue()).toBe('boss@example.com')
  await page.getByRole('button', { name: 'Draft with Oskin' }).click()
  await page.getByRole('button', { name: 'Replace it' }).click()
  await expect.poll(() => message.inputValue()).toBe('Dear client, yes.')
  expect(await to.inputValue()).toBe('client@example.com')

  await page.getByRole('button', { name: 'Discard' }).click()

  // It stays open while other threads are read, and names its own.
  await page.keyboard.press('r')
  await message.waitFor()
  await rows().nth(2).click()
  await page.getByTitle('Open the thread this reply belongs to first.').waitFor()
  await page.getByRole('region', { name: 'Reply composer' }).getByText('Garden wall').waitFor()
  expect(await to.inputValue()).toBe('client@example.com')

  // What the assistant wrote meanwhile leaves the keys to whoever reads on.
  agents.play('claude', [{ wait: 1000 }, ...claudeReply('Dear sender, soon.')])
  await page.keyboard.press('r')
  await page.getByRole('button', { name: 'Draft with Oskin' }).click()
  await rows().nth(3).click()
  await expect.poll(() => message.inputValue()).toBe('Dear sender, soon.')
  await page.keyboard.press('k')
  expect(await message.inputValue()).toBe('Dear sender, soon.')
  await page.getByRole('button', { name: 'Discard' }).click()

  // Whoever has the composer before them writes there, though a button took the letter away.
  const before = await rows().count()
  await page.keyboard.press('r')
  await message.waitFor()
  await page.getByRole('button', { name: 'Archive (e)' }).click()
  await expect.poll(() => rows().count()).toBe(before - 1)
  await page.keyboard.type('See you there')
  expect(await message.inputValue()).toBe('See you there')
  expect(await rows().count()).toBe(before - 1)
  await page.getByRole('button', { name: 'Discard' }).click()
  await page.keyboard.press('z')
  await expect.poll(() => rows().count()).toBe(before)
})

test('z takes back a message first, then what was done before it, and drafts wait to be gone on with', async () => {
  const before = await rows().count()
  await rows().first().click()
  await page.keyboard.press('r')
  const composer = page.getByRole('region', { name: 'Reply composer' })
  const message = composer.getByLabel('Message')
  await message.fill('Soon.')
  await composer.getByLabel('To', { exact: true }).fill('ann@example.com')
  await composer.getByRole('button', { name: 'Send', exact: true }).click()
  await page.keyboard.press('e')
  await expect.poll(() => rows().count()).toBe(before - 1)
  await page.keyboard.press('z')
  await composer.waitFor()
  await page.keyboard.press('z')
  await expect.poll(() => rows().count()).toBe(before)
  for (const words of [' Promised', '.']) {
    await rows().first().click()
    await page.keyboard.press('r')
    await page.keyboard.type(words)
  }
  expect(await message.inputValue()).toBe('Soon. Promised.')
  await composer.getByRole('button', { name: 'Discard' }).click()

  for (const words of ['ann@example.com', ', ben@example.com']) {
    await page.keyboard.press('c')
    await page.getByRole('region', { name: 'New message composer' }).waitFor()
    await page.keyboard.type(words)
    await page.keyboard.press('Escape')
  }
  await page.keyboard.press('c')
  const to = page.getByLabel('To', { exact: true })
  expect(await to.inputValue()).toBe('ann@example.com, ben@example.com')
  await page.getByRole('button', { name: 'Discard' }).click()
})

async function hold({ keyboard }: Page, key: string): Promise<void> {
  for (let repeat = 0; repeat < 5; repeat += 1) await keyboard.down(key)
  await keyboard.up(key)
}

async function write(words: string): Promise<void> {
  await page.keyboard.press('c')
  const composer = page.getByRole('region', { name: 'New message composer' })
  await composer.waitFor()
  await page.keyboard.type('ben@example.com')
  await composer.getByLabel('Subject').fill('Crane')
  await composer.getByLabel('Message').fill(words)
}

const sentWords = () =>
  google.mail.sent.map((mime) => Buffer.from(mime.split('\r\n\r\n')[1]!, 'base64').toString())

test('a message that is held back leaves once when the page or the app goes, and drafts stay', async () => {
  const sendIt = () => page.getByRole('button', { name: 'Send', exact: true }).click()
  let programs = ''
  google.behavior.mishap = (request) => {
    if (request.endsWith('/send')) programs = execFileSync('ps', ['-eo', 'args']).toString()
    return undefined
  }
  await write('Before the reload')
  await sendIt()
  await page.getByText('Sending in').waitFor()
  await page.reload()
  await expect.poll(sentWords).toEqual(['Before the reload'])
  expect(programs).toContain('mail-action.cjs send-new')
  expect(programs).not.toMatch(/Before the reload|ben@example/)

  await openMail()
  await write('Before the end')
  await sendIt()
  await page.getByText('Sending in').waitFor()
  await write('Half written')
  // Slow answers: the app is stopped while letters are still being archived.
  google.behavior.delayMs = 3000
  // More actions than the app carries out at a time.
  const archived = Array.from({ length: 8 }, (_, index) => `thread-0000${index + 1}`)
  await page.evaluate((ids) => {
    for (const threadId of ids) void window.kelvoOS.mailAction('archive', { threadId })
  }, archived)
  await app.stop()
  await expect.poll(sentWords).toEqual(['Before the reload', 'Before the end'])
  const inInbox = () => archived.filter((id) => google.mail.labelsOf(id)!.includes('INBOX'))
  await expect.poll(inInbox).toEqual([])

  google.behavior.delayMs = 0
  await start()
  await openMail()
  await rows().first().waitFor()
  await page.getByText('is kept as a draft.').waitFor()
  await page.keyboard.press('c')
  const message = page.getByLabel('Message', { exact: true })
  await expect.poll(() => message.inputValue()).toBe('Half written')
  expect(await page.getByText('It is not certain').count()).toBe(0)
  await page.keyboard.press('Escape')
  expect(sentWords()).toHaveLength(2)
})

test('the inbox goes by single keys in a window of its own, also when a key took the focus away', async () => {
  const before = await rows().count()
  const popout = await tearOut(page, 'top', 'Mail')
  await popout.bringToFront()
  const threads = popout.getByRole('listbox', { name: 'Threads' }).getByRole('option')
  await threads.nth(1).click()
  for (const left of [before - 1, before - 2]) {
    await hold(popout, 'e')
    await expect.poll(() => threads.count()).toBe(left)
  }
  await popout.close()
  await rows().first().waitFor()
})

test('each letter is read out, in the list and beside it', async () => {
  const threads = page.getByRole('listbox', { name: 'Threads' })
  const cursor = threads.getByRole('option', { selected: true })
  const subject = async () => /Letter \d+/.exec(await cursor.innerText())![0]
  const hasFocus = () => threads.evaluate((list) => list === document.activeElement)
  await rows().first().click()
  await page.keyboard.press('Enter')
  await page.keyboard.press('j')
  const pane = page.getByRole('region', { name: 'Reading pane' })
  const whatIsTold = async () => (await pane.getByRole('status').allInnerTexts()).join()
  await expect.poll(async () => (await whatIsTold()).includes(await subject())).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(hasFocus).toBe(true)
  await page.keyboard.press('/')
  await page.keyboard.press('Enter')
  await page.keyboard.press('j')
  expect(await hasFocus()).toBe(true)
})

test('mail actions have the chord of the launcher while Mail is in front', async () => {
  await page.keyboard.press('Control+Shift+K')
  await page.getByRole('dialog', { name: 'Mail actions' }).waitFor()
  await page.keyboard.press('Control+Shift+K')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  await page.getByRole('tab', { name: 'Constellation' }).click()
  await page.keyboard.press('Control+Shift+K')
  await page.getByRole('dialog', { name: 'Open view' }).waitFor()
})
