import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { openView } from '../stand-ins/open-view.ts'
import { launchApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { createStandInAgents, type Step } from '../stand-ins/stand-in-agents.ts'

/** What an operator of long standing has in a folder already. */
const KEPT = {
  'tasks/tasks.jsonl': '{"id":"t1","title":"Glaze the vases"}\n',
  'agents/lumo/style.md': 'No beige.\r\n',
  'memory/kiln.md': '# Kiln\n\nNever above 1240 °C',
  'notes/notes.jsonl': '{"text":"Order clay"}\n\n',
}

const use = (name: string, input: object): Step => ({
  print: { type: 'assistant', message: { content: [{ type: 'tool_use', name, input }] } },
})

/** An installation whose app can be killed and started again. */
function install() {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-first-')))
  const agents = createStandInAgents()
  const studio = join(folder, 'studio')
  for (const [name, content] of Object.entries(KEPT)) {
    const file = join(studio, '.orrelin', name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
  writeFileSync(join(studio, '.orrelin/workspace.json'), '{"schemaVersion":1,"name":"Studio"}')
  // The shell in which the operator signs in finds the program by its name.
  writeFileSync(join(agents.folder, '.bash_profile'), `PATH="${agents.folder}:$PATH"\n`)
  const core = createFixtureCore(join(folder, 'core'))
  let app: Awaited<ReturnType<typeof launchApp>> | undefined
  onTestFinished(async () => {
    await app?.stop()
    agents.remove()
    await removeFolder(folder)
  })
  return {
    agents,
    studio,
    async start(): Promise<Page> {
      if (app) {
        const { page, process } = app
        // A choice that is still on its way to the main process can't outlive that.
        await page.evaluate(() => window.kelvoOS.getOnboardingState())
        const ended = new Promise((resolve) => process.once('exit', resolve))
        process.kill('SIGKILL')
        await ended
      }
      app = await launchApp(core, join(folder, 'data'), 'inherit', {
        ...agents.environment,
        HOME: agents.folder,
      })
      return app.page
    },
  }
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

async function connectFolder(page: Page, folder: string): Promise<void> {
  const opened = page.context().waitForEvent('page')
  await press(page, 'Choose your folder…')
  const picker = await opened
  await picker.getByLabel('Folder', { exact: true }).fill(folder)
  await picker.keyboard.press('Enter')
  await picker.getByText('No folders in here.').waitFor()
  // The picker's window closes under the press that answers it.
  press(picker, 'Connect Folder').catch(() => {})
}

test('a new operator gets to a connected workspace, though the app is killed at every step', async () => {
  const { agents, studio, start } = install()
  let page = await start()
  await page.evaluate(() => window.kelvoOS.acceptConsent())
  await page.reload()
  await press(page, 'A product')
  await press(page, 'Set up my tasks')

  page = await start()
  await page.getByPlaceholder('Your name').fill('  Ada ')
  await page.keyboard.press('Enter')
  await connectFolder(page, studio)
  await page.getByText('Existing .orrelin layer adopted').waitFor()

  page = await start()
  await press(page, 'Next: connect Claude Code')
  await press(page, 'No')
  await page.getByText("Let's get Claude Code installed").waitFor()
  agents.signOut('claude')
  agents.play('claude', [
    use('Bash', { command: 'ls' }),
    { wait: 1500 },
    { report: { title: 'Workspace connected', body: 'Hello Ada, you make vases.' } },
    { hang: true },
  ])
  await page.getByText("you're not signed in yet").waitFor()

  page = await start()
  await press(page, 'Sign in with Claude')
  await press(page, 'Next: watch the wiring')
  await page.getByText('Exploring your folder').waitFor()

  page = await start()
  await page.getByText('Ada, your workspace is connected').waitFor()
  await page.getByText('Hello Ada, you make vases.').waitFor()
  await press(page, 'Enter Orrelin OS and open your task board')
  await page.locator('.agent-grid-viewport').waitFor()

  const kept = Object.keys(KEPT).map((name) => [
    name,
    readFileSync(join(studio, '.orrelin', name), 'utf8'),
  ])
  expect(Object.fromEntries(kept)).toEqual(KEPT)

  await openView(page, 'Settings')
  await page.getByRole('button', { name: 'Replay' }).click()
  await press(page, "That's me")
  await page.getByRole('button', { name: 'Choose your folder…' }).waitFor()
  await press(page, 'Skip for now')
  await press(page, 'Next: watch the wiring')
  await page.getByText('No folder is connected yet').waitFor()
  expect(agents.calls('claude')).toHaveLength(2)
})

test('a setup run that fails half-way is taken over by hand; one that stays silent can be left', async () => {
  const { agents, studio, start } = install()
  const flood = { print: 'not JSON at all '.repeat(2000) }
  agents.play('claude', [use('Read', { file_path: 'README.md' }), flood, flood, { exit: 1 }], [])
  let page = await start()
  await page.evaluate(async (folder) => {
    await window.kelvoOS.acceptConsent()
    // First, since a connected folder without it counts as set up.
    await window.kelvoOS.setOnboardingState({ step: 3, workspaceRoot: folder })
    await window.kelvoOS.initWorkspaceLayer(folder)
  }, studio)
  await page.reload()
  await page.getByText("I couldn't launch Claude Code from here.").waitFor()
  await page.getByText('You are connecting this workspace to Orrelin OS').waitFor()
  const line = { ts: new Date().toISOString(), type: 'workspace.connected', title: 'By hand' }
  appendFileSync(join(studio, '.orrelin/notifications/feed.jsonl'), `${JSON.stringify(line)}\n`)
  await page.getByText('By hand').waitFor()

  page = await start()
  await page.getByText("your workspace hasn't reported back").waitFor()
  await press(page, 'Enter Orrelin OS')
  await page.locator('.agent-grid-viewport').waitFor()

  agents.uninstall('claude')
  await page.evaluate(() => window.kelvoOS.setOnboardingState({ completed: false, step: 3 }))
  await page.reload()
  await page.getByText("I couldn't launch Claude Code from here.").waitFor()
  await press(page, 'Enter Orrelin OS')
  await page.locator('.agent-grid-viewport').waitFor()
})
