/*
 * Drives the automations screen of a running app and checks what it does both in the page and on
 * disk or in git. One app and one page serve the whole run, and the tests build on each other in
 * order: the first writes the registry, the second adds a row to it, and the third breaks the
 * schedule of that row. The fourth makes a temporary folder the active workspace and imports its
 * crontab, so drafts live there while the registry stays in the core folder. Changes by others are
 * played by writing files directly between two steps in the page.
 */
import { execFileSync } from 'node:child_process'
import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AUTOMATIONS_MD_TEMPLATE } from '../src/shared/schedules/starter-registry.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

/**
 * The temporary directory can lie behind a symbolic link, as on macOS. With the link resolved, the
 * path used here is the real one.
 */
const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-automations-')))
let app: RealApp
let page: Page
let registry: string

beforeAll(async () => {
  app = await startRealApp()
  page = app.page
  registry = join(app.core, 'orrelin-mind/AUTOMATIONS.md')
  // Without `force` this throws if there is no registry, so the core folder has to come with one.
  // It goes before the view opens, so that the first test finds the screen in its empty state.
  rmSync(registry)
  await enterWorkbench(page)
  await openView(page, 'Automations')
})
afterAll(async () => {
  // If the start failed, `app` was not assigned, and the folder must still be removed.
  await app?.stop()
  rmSync(folder, { recursive: true, force: true })
})

function button(name: string | RegExp) {
  return page.getByRole('button', { name, exact: true })
}

/** Presses the button for a registry that was just written, unless the page has found that by itself. */
const checkNow = () =>
  button('I created it — check now').evaluateAll((found) => {
    // `evaluateAll` takes what is there at this moment, and an empty list is no error. A plain
    // `click()` would wait for a button that has already gone, until it timed out.
    for (const one of found as HTMLElement[]) one.click()
  })

const readRegistry = () => readFileSync(registry, 'utf8')
/**
 * Arguments reach git without a shell, so quotes and spaces need no escaping. An exit code other
 * than zero throws and fails the test.
 */
const git = (...args: string[]) => execFileSync('git', args, { cwd: app.core, encoding: 'utf8' })

test('the starter registry becomes a live list', async () => {
  await button('Copy starter template').click()
  await button('I created it — check now').click()
  await page.getByText(`Still missing at ${registry}`).waitFor()
  writeFileSync(registry, AUTOMATIONS_MD_TEMPLATE)
  await checkNow()
  await page.getByText('Your Core schedule is live — 3 jobs found.').waitFor()
  await button('Got it').click()
  // `count()` reads once without waiting, which is why the message about the live schedule is
  // awaited and closed first.
  expect(await page.getByRole('list', { name: 'Automations' }).getByRole('listitem').count()).toBe(
    2,
  )
})

test('a composed row is written to the newest text and committed alone', async () => {
  // Something unrelated is staged beforehand. It has to be still staged, and absent from the
  // commit, when the row has been committed.
  writeFileSync(join(app.core, 'README.md'), 'Staged\n')
  git('add', 'README.md')
  await button('New automation').click()
  const dialog = page.getByRole('dialog', { name: 'New automation' })
  // The name field has the focus when the dialog opens. Leaving it empty brings up the error, and
  // Shift+Tab goes back for the typing that follows.
  await page.keyboard.press('Tab')
  await dialog.getByText('Name is required.').waitFor()
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.type('Kiln / notes now')
  await dialog.getByText('| Kiln / notes now | 7:00 daily |').waitFor()
  const purpose = page.getByPlaceholder('What this job does')
  await purpose.fill('Runs `kiln.sh`')
  // The composer knows the registry as it was when this can be pressed.
  await dialog.getByRole('button', { name: 'Add to registry', disabled: false }).waitFor()

  // Other line ends make the file differ from what the composer has read, while its rows remain
  // the same.
  const changed = AUTOMATIONS_MD_TEMPLATE.replaceAll('\n', '\r\n')
  writeFileSync(registry, changed)
  // The first press finds the changed file, reports it and writes nothing. The second one accepts
  // the newer text and appends the row to that, with the CRLF line end which the file has by now.
  await page.keyboard.press('Control+Enter')
  await dialog.getByText('Registry changed on disk').waitFor()
  expect(readRegistry()).toBe(changed)
  await page.keyboard.press('Control+Enter')
  await dialog.getByText('3 → 4 rows parsed.').waitFor()
  expect(readRegistry()).toBe(
    `${changed}| Kiln / notes now | 7:00 daily |  | Runs \`kiln.sh\` |\r\n`,
  )

  await dialog.getByRole('button', { name: 'Commit to Core' }).click()
  await dialog.getByText('local only, deploy stays gated').waitFor()
  // git prints the subject, an empty line and the file names. Splitting at runs of line breaks
  // drops the empty line, so two entries mean one file in the commit.
  expect(git('show', '--name-only', '--format=%s').trim().split(/\n+/)).toEqual([
    'orrelin-os: add automation "Kiln / notes now"',
    'orrelin-mind/AUTOMATIONS.md',
  ])
  expect(git('diff', '--cached', '--name-only').trim()).toBe('README.md')
  await dialog.getByRole('button', { name: 'Done' }).click()
  await page.getByRole('region', { name: 'Kiln / notes now details' }).waitFor()

  await button('Duplicate').click()
  expect(await purpose.inputValue()).toBe('Runs `kiln.sh`')
  await page.keyboard.press('Escape')
})

test('the editor asks before it replaces what others wrote, and says what an edit broke', async () => {
  await button('View definition').click()
  const editor = page.getByRole('dialog', { name: 'AUTOMATIONS.md', exact: true })
  const text = editor.getByRole('textbox', { name: 'AUTOMATIONS.md' })
  // The editor opens with its cursor in the row of the chosen automation, so the active line is
  // the one to edit.
  await text.locator('.cm-activeLine', { hasText: 'Kiln' }).waitFor()
  const before = readRegistry()
  await text.locator('.cm-activeLine').click()
  await page.keyboard.press('Home')
  // The string serves for its length alone: 23 presses from the start of the line put the cursor
  // behind `7:`. The `x` then turns `7:00 daily` into `7:x00 daily`, which no longer parses as a
  // schedule.
  for (const _ of '| Kiln / notes now | 7:') await page.keyboard.press('ArrowRight')
  await page.keyboard.type('x')

  // `before` was read from disk and lacks the unsaved `x`, so the file now differs both from what
  // the editor loaded and from what it holds.
  writeFileSync(registry, `${before}Written by an agent.\r\n`)
  await page.keyboard.press('Control+s')
  const conflict = page.getByRole('dialog', { name: 'AUTOMATIONS.md changed on disk' })
  await conflict.waitFor()
  expect(readRegistry()).toContain('Written by an agent')
  await conflict.getByRole('button', { name: 'Replace it with mine' }).click()
  await editor.getByText('Your edit unparsed 1 schedule').waitFor()
  expect(readRegistry()).not.toContain('Written by an agent')

  // This makes the text unsaved again, or Escape would close the editor without a question. It
  // also needs the focus to have returned to the editor after the conflict was settled.
  await page.keyboard.type('!')
  await page.keyboard.press('Escape')
  await button('Keep editing').click()
  await page.keyboard.press('Escape')
  await button('Discard changes').click()
  await editor.waitFor({ state: 'detached' })
  // The button that opened the editor has gone with its row, and yet the screen's keys work.
  await page.keyboard.press('/')
  await expect.poll(() => page.locator('input:focus').getAttribute('type')).toBe('search')
})

test('a folder brings its jobs along as drafts, which keys create and Escape leaves', async () => {
  // The first line carries a password in front of its command. The draft made from it must not
  // contain that value.
  writeFileSync(join(folder, 'crontab'), '@daily API_KEY=hunter22 backup\n*/5 * * * * run.sh\n')
  await page.evaluate(async (path) => {
    await window.kelvoOS.setActiveWorkspace((await window.kelvoOS.addWorkspace(path)).id)
  }, folder)
  await button('More actions').click()
  await page.getByRole('menuitem', { name: 'Import existing automations' }).click()
  await page.getByText('Imported 2 automations: 2 from crontab.').first().waitFor()
  const drafts = join(folder, '.orrelin/automations')
  expect(readFileSync(join(drafts, 'cron-crontab-1.json'), 'utf8')).not.toContain('hunter22')

  // These two arrive without the app: the first is listed as an automation, while the second is
  // reported for its file name. Both are removed again, since the end of the test compares the
  // whole folder.
  writeFileSync(join(drafts, 'by-an-agent.json'), '{"name": "By an agent"}')
  writeFileSync(join(drafts, 'Not so.json'), '{"name": "Not so"}')
  await openView(page, 'Settings')
  await page.getByRole('tab', { name: 'Automations' }).click()
  await page.getByText('Not so.json Its name may hold only').waitFor()
  await page.getByRole('switch', { name: 'Disable By an agent' }).waitFor()
  rmSync(join(drafts, 'by-an-agent.json'))
  rmSync(join(drafts, 'Not so.json'))

  await page.getByRole('switch', { name: 'Enable cron: run.sh' }).click()
  await page.getByRole('switch', { name: 'Disable cron: run.sh' }).waitFor()
  await page.keyboard.press('/')
  // Both characters are also keys of this screen, but in the search field they have to remain
  // text.
  await page.keyboard.type('n/')
  expect(await page.getByRole('searchbox').inputValue()).toBe('n/')
  await page.keyboard.press('Escape')
  // With the focus on a button instead of a text field, `n` acts as a key again and opens the
  // dialog.
  await button('Refresh').focus()
  await page.keyboard.press('Control+n')
  await page.keyboard.press('n')
  await page.getByRole('dialog', { name: 'New automation' }).waitFor()
  await page.keyboard.type('An idea')
  // A dialog whose screen goes behind another would take no press, and hold the whole page.
  await openView(page, 'Settings')
  await page.getByRole('tab', { name: 'Automations' }).click()
  await page.getByRole('textbox', { name: 'Name' }).focus()
  await page.keyboard.press('Control+Enter')
  const details = page.getByRole('region', { name: 'An idea details' })
  await details.getByRole('button', { name: 'Delete' }).click()
  // Escape leaves the question and keeps the automation, so its details are still there for the
  // second attempt. The confirming button has the same name as the first and is therefore looked
  // up inside the alert dialog.
  await page.keyboard.press('Escape')
  await details.getByRole('button', { name: 'Delete' }).click()
  await details.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await details.waitFor({ state: 'detached' })
  expect(readdirSync(drafts)).toEqual(['cron-crontab-1.json', 'cron-crontab-2.json'])
})

test('without a registry, opening it leads to one', async () => {
  // The text is kept in memory, to put the same registry back once the screen has explained how to
  // make one.
  const text = readRegistry()
  rmSync(registry)
  await button('More actions').click()
  await page.getByRole('menuitem', { name: 'Open registry' }).click()
  await page.getByText('Three steps make one').waitFor()
  writeFileSync(registry, text)
  await checkNow()
  // The editor opens without another press: the request to open the registry is still remembered
  // when the file turns up.
  await page.getByRole('textbox', { name: 'AUTOMATIONS.md' }).waitFor()
  await page.keyboard.press('Escape')
})

test('Oskin gets the brief to set up automations', async () => {
  await button('Ask Oskin to suggest more').click()
  const brief = page.getByRole('textbox').filter({ hasText: 'Help me set up automations' })
  await brief.waitFor()
})
