/*
 * Types into a real shell in the app's docked terminal and reads the result from its screen. The
 * tests share one app and one terminal, and each leaves the shell ready for the next; the third
 * stops the app and starts another on the same folders, so tests take the page from app anew.
 * Commands print sums such as $((6*7)), because the typed line then doesn't contain the 42 that is
 * looked for, and only real output can match.
 */
import { mkdtempSync, readdirSync, readFileSync, realpathSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { openView } from '../stand-ins/open-view.ts'
import { launchApp, type RealApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { probeTerminal } from '../stand-ins/terminal-probe.ts'

let folder: string
let core: string
let app: Omit<RealApp, 'core'>

beforeAll(async () => {
  // Resolves links in the temporary path, as macOS has, so the folder has one spelling throughout.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-terminals-')))
  core = createFixtureCore(join(folder, 'workspace', 'core'))
  // The accented name also tries the app with a data folder outside ASCII.
  app = await launchApp(core, join(folder, 'données'))
  await enterWorkbench(app.page)
})
afterAll(async () => {
  await app?.stop()
  await removeFolder(folder)
})

const dockedTerminal = (page: Page) => page.locator('[data-region="bottom"]')

/**
 * Waits for the grid before the shortcut, which needs a page that is ready for keys. xterm.js
 * takes its input through a hidden text area, so that is what gets the focus.
 */
async function openTerminal(page: Page): Promise<void> {
  await page.locator('.agent-grid-viewport').waitFor()
  await page.keyboard.press('Control+j')
  await dockedTerminal(page).locator('.xterm-helper-textarea').focus()
}

async function expectText(page: Page, text: string): Promise<void> {
  await expect
    .poll(async () => (await probeTerminal(dockedTerminal(page))).visibleText)
    .toContain(text)
}

test('a program sees the size of its pane, and keys reach it as it expects', async () => {
  const { page } = app
  await openTerminal(page)
  await page.keyboard.type('stty size; cat -v\n')
  await expect
    .poll(async () => {
      // Size and text come from one probe, so they belong together. For a pane of 24 rows and 80
      // columns, stty has to print the line '24 80'.
      const { visibleText, rows, cols } = await probeTerminal(dockedTerminal(page))
      return visibleText.includes(`\n${rows} ${cols}\n`)
    })
    .toBe(true)
  await page.keyboard.type('wrong')
  // The terminal driver erases the line on this key, so cat never gets 'wrong'. The 'right' that
  // follows shows twice: echoed as it is typed, then printed by cat.
  await page.keyboard.press('Control+U')
  await page.keyboard.type('right\n')
  await expectText(page, '\nright\nright')
  // Ends cat, or the next test's command would be fed to it.
  await page.keyboard.press('Control+C')
})

test('a path that a program prints opens its file at the line it names', async () => {
  const { page } = app
  const lines = Array.from({ length: 300 }, (_, index) => `line ${index + 1}`)
  writeFileSync(join(core, 'lines.txt'), lines.join('\n'))
  await page.keyboard.type('clear; echo; echo ./lines.txt:250\n')
  await expectText(page, '\n./lines.txt:250\n')
  const screen = (await dockedTerminal(page).locator('.xterm-screen').boundingBox())!
  const { rows, cols, visibleText } = await probeTerminal(dockedTerminal(page))
  // Aims at the middle of the fifth cell, the n of './lines.txt:250'. With 90 columns on 900
  // pixels that is 45 pixels from the left.
  const column = 4.5 / cols
  // The whole line has to match, so the typed command, which also holds the path, isn't taken for
  // it. The half puts the click in the middle of the row.
  const row = (visibleText.split('\n').indexOf('./lines.txt:250') + 0.5) / rows
  await page.mouse.click(screen.x + column * screen.width, screen.y + row * screen.height)
  await page.locator('.cm-activeLine', { hasText: 'line 250' }).waitFor()
  await dockedTerminal(page).locator('.xterm-helper-textarea').focus()
})

test('the app starts again with the scrollback of the last run above a fresh shell', async () => {
  await app.page.keyboard.type('echo "kept-$((6*7)) password=abcdefghijklmnop"\n')
  await expectText(app.page, 'kept-42')
  // The app is stopped at once: what was just printed is kept too.
  await app.stop()

  const transcripts = join(core, 'orrelin-mind', 'runtime', 'sessions')
  const [transcript] = readdirSync(transcripts).map((name) =>
    readFileSync(join(transcripts, name), 'utf8'),
  )
  // The reason for the end stands above the output, and the password is already replaced in the
  // file, not just on the screen.
  expect(transcript).toMatch(/\nexit: app-shutdown\n[\s\S]*\nkept-42 password=\[REDACTED\]\n/)

  // The same core and data folder are used again, since the earlier output has to come from there.
  app = await launchApp(core, join(folder, 'données'))
  await openTerminal(app.page)
  await expectText(app.page, 'previous session · restored')
  await expectText(app.page, 'kept-42 password=[REDACTED]')
})

test('keys alone start a session that has ended anew', async () => {
  const { page } = app
  await page.keyboard.type('exit 3\n')
  const restart = page.getByRole('button', { name: 'Restart session' })
  await restart.waitFor()
  // A single Tab from the ended terminal has to reach the button.
  await page.keyboard.press('Tab')
  expect(await restart.evaluate((button) => button === document.activeElement)).toBe(true)
  await page.keyboard.press('Enter')
  // The button goes away once the session runs again; keys typed before that might be lost.
  await restart.waitFor({ state: 'detached' })
  await page.keyboard.type('echo anew-$((6*7))\n')
  await expectText(page, '\nanew-42\n')
})

test('a screen reader hears what a terminal prints once that is turned on', async () => {
  const { page } = app
  const terminal = dockedTerminal(page)
  expect(await terminal.getByRole('list').count()).toBe(0)
  await openView(page, 'Settings')
  await page.getByRole('switch', { name: /^Screen reader in terminals/ }).click()
  await terminal.locator('.xterm-helper-textarea').focus()
  await page.keyboard.type('echo heard-$((6*7))\n')
  // The log need not be visible, as it is meant for screen readers, so being in the page is
  // enough.
  await terminal.getByRole('log').getByText('heard-42').waitFor({ state: 'attached' })
  await terminal.getByRole('listitem').getByText('heard-42', { exact: true }).waitFor()
})
