/*
 * Tests the app as a process among others: what becomes of it, its child programs and its screen
 * when something around it goes away or a second start comes in. Each test launches an app of its
 * own and stops it in `finally`, so a failed check leaves none running. Small shell scripts and
 * renamed folders play the surroundings. The outcome is read from the page, from files that the
 * scripts write and from exit codes.
 */
import { once } from 'node:events'
import {
  appendFileSync,
  chmodSync,
  existsSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readText } from '../src/main/application/storage/files.ts'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { isRunning } from '../src/main/application/test-process.ts'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { launchApp, startRealApp } from '../stand-ins/real-app.ts'

test('the app outlives whoever read its output, and takes its programs along when it quits', async () => {
  // The script writes its process number beside itself. `exec` then lets `sleep` take over that
  // same process, so the number stays that of the program that has to be gone in the end.
  const folder = temporaryFolder({ claude: '#!/bin/sh\necho $$ > "$0.pid"\nexec sleep 1000\n' })
  const deafAgent = join(folder, 'claude')
  chmodSync(deafAgent, 0o755)
  const app = await startRealApp('pipe', { ORRELIN_CLAUDE_BIN: deafAgent })
  try {
    // Closes the reading end of the pipe. Whatever the app writes to its error output from now on
    // meets a broken pipe.
    app.process.stderr?.destroy()
    // Each round tries to lead the page to an outside address. The call after it gets an answer
    // only if the app still runs and its own page is still there.
    for (let warning = 1; warning <= 3; warning += 1) {
      await app.page.evaluate(() => window.location.assign('https://outside.example/'))
      await app.page.evaluate(() => window.kelvoOS.getConsent())
    }

    const pidFile = join(app.core, 'pid')
    await app.page.evaluate(async (file) => {
      const { id } = await window.kelvoOS.terminalCreate()
      await window.kelvoOS.terminalAck(id)
      window.kelvoOS.terminalWrite(id, `echo $$ > '${file}'; sleep 1000\r`)
    }, pidFile)
    // Gives `false` until the file exists, which the polls take as not yet. They also wait for the
    // line break, so a number is not read half written.
    const written = (file: string) => existsSync(file) && readFileSync(file, 'utf8')
    await expect.poll(() => written(pidFile)).toMatch(/\d+\n/)
    // Not awaited, because the agent that the check starts sleeps for 1000 seconds.
    await app.page.evaluate(() => void window.kelvoOS.checkReadiness())
    await expect.poll(() => written(`${deafAgent}.pid`)).toMatch(/\d+\n/)

    app.process.kill('SIGTERM')
    // Code 0 and no signal mean that the app caught SIGTERM and quit in order, rather than being
    // ended by it.
    expect(await once(app.process, 'exit')).toEqual([0, null])
    const programs = [pidFile, `${deafAgent}.pid`].map((file) => Number(readFileSync(file, 'utf8')))
    await expect.poll(() => programs.filter(isRunning)).toEqual([])
  } finally {
    await app.stop()
  }
})

test('files opened while the app runs show up there, each in its program, and the second start ends quietly', async () => {
  const programs = temporaryFolder()
  const opened = join(programs, 'opened')
  const opener = `#!/bin/sh\necho "\${1##*/}" >> '${opened}'\n`
  writeFileSync(join(programs, 'xdg-open'), opener, { mode: 0o755 })
  // The folder comes first in the search path, so this `xdg-open` is found before the system's.
  const app = await startRealApp('inherit', { PATH: `${programs}:${process.env.PATH}` })
  try {
    await enterWorkbench(app.page)
    const files = ['offer.pdf', 'README.md', 'plan.pdf', 'last.md'].map((name) =>
      join(app.core, name),
    )
    for (const file of files) appendFileSync(file, '')
    expect(await once(app.startAgain(...files), 'exit')).toEqual([0, null])
    await app.page.getByRole('tab', { name: 'README.md' }).waitFor()
    // Only the PDF files go to the outside program, while the Markdown ones open in the app. The
    // names are sorted because the order of the calls is not fixed.
    await expect
      .poll(() => readText(opened)?.trim().split('\n').sort())
      .toEqual(['offer.pdf', 'plan.pdf'])
  } finally {
    await app.stop()
  }
})

test('an app that starts without its Core says so on its first screen', async () => {
  // With consent given and the introduction completed, neither stands before the first screen that
  // is tested.
  const folder = temporaryFolder({
    'consent.json': JSON.stringify({ version: 1, acceptedAt: '2026-01-01T00:00:00.000Z' }),
    'onboarding-state.json': JSON.stringify({ version: 2, completed: true }),
  })
  const away = join(folder, 'drive', 'core')
  const app = await launchApp(away, folder)
  try {
    const notice = app.page.getByText('Your Core can’t be reached:')
    await notice.waitFor({ timeout: 20_000 })
    // The missing folder must not be created by the start: an empty one would look like a Core
    // that is there.
    expect(existsSync(away)).toBe(false)
  } finally {
    await app.stop()
  }
})

test('a Core that goes away takes its numbers along, and brings them back', async () => {
  const app = await startRealApp()
  const { page, core } = app
  try {
    await enterWorkbench(page)
    await openView(page, 'Automations')
    const job = page.getByText('Morning briefing', { exact: true }).first()
    await job.waitFor()
    // Renaming takes the folder away from the running app at one stroke and keeps its content for
    // the way back.
    renameSync(core, `${core}-away`)
    await page.getByText('No news of your Core').waitFor()
    // Old entries must not stay beside the notice, where they would pass for current ones.
    expect(await job.isVisible()).toBe(false)
    await openView(page, 'Security')
    const failure = page.getByText("Security canon unavailable (The Core isn't there")
    await failure.waitFor()
    await page.getByText("command log unavailable: The Core isn't there").waitFor()
    await openView(page, 'Agents')
    await page.getByRole('button', { name: /^Oskin, / }).click()
    await page.locator('.agents-page').getByText('No news of your Core').waitFor()
    renameSync(`${core}-away`, core)
    await page.getByText('Chat ✓').waitFor()
    await openView(page, 'Security')
    // The same locator that waited for the message now waits for it to go, without a reload of the
    // page.
    await failure.waitFor({ state: 'detached' })
    await page.getByRole('tab', { name: 'Automations' }).click()
    await job.waitFor()
  } finally {
    await app.stop()
  }
})
