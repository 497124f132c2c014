import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { openWindow } from '../stand-ins/open-window.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { askToReload } from '../stand-ins/reload-page.ts'
import {
  type AgentCall,
  claudeReply,
  createStandInAgents,
  type Step,
} from '../stand-ins/stand-in-agents.ts'
import { testWithTmux } from '../stand-ins/tmux.ts'

const agents = createStandInAgents()
let app: RealApp
let page: Page

beforeAll(async () => {
  // Queued before the start, so that a reply is ready however early the agent is called.
  agents.play('claude', claudeReply('Good morning.'))
  app = await startRealApp('inherit', agents.environment)
  page = app.page
  await enterWorkbench(page)
  await openView(page, 'Boardroom')
})
afterAll(async () => {
  await app?.stop()
  // Comes after the app has stopped, since programs started by it may use the agents' folder until
  // then.
  agents.remove()
})

/**
 * The default is evaluated at each call and not here, where `page` has no value yet.
 */
const enter = (room: string, window = page) =>
  window.getByRole('navigation', { name: 'Chats' }).getByRole('button', { name: room }).click()

test('the seats answer by name, while the operator talks to one of them alone', async () => {
  // One reply speaks for two seats, and the marker lines tell where each begins. The pauses keep
  // it under way while the operator moves on to Penfra.
  const round = '@@seat:penfra@@\nNot before April.\n\n@@seat:truvo@@\nWe lose **eleven** seats.'
  agents.play('claude', claudeReply(round, { pauseMs: 60 }), claudeReply('Then in May.'))
  await page.getByText("I'm Oskin, your COO").waitFor()
  // The composer of a room has the focus as soon as the room opens.
  await page.keyboard.type('A second kiln?')
  await page.keyboard.press('Enter')
  // The boardroom must have made its call before Penfra is asked. Scripts are handed out in order
  // of the calls, so otherwise Penfra could get the round of the seats.
  await expect.poll(() => agents.calls('claude').length).toBe(1)
  await enter('Penfra')
  // It also gets the focus when the room that is open already is chosen again.
  await enter('Penfra')
  await page.keyboard.type('When, then?')
  await page.keyboard.press('Enter')
  await page.getByText('Then in May.').waitFor()

  await enter('Boardroom')
  const log = page.getByRole('log', { name: 'Conversation with Boardroom' })
  await log.getByText('1.2s').waitFor()
  // `allInnerTexts` reads at once, hence the wait above for text of the finished reply. The first
  // section is left out below, and the others are compared by their non-empty lines: name, role
  // and words, with the asterisks turned into formatting.
  const said = await log.locator('section').allInnerTexts()
  expect(said.slice(1).map((text) => text.split('\n').filter(Boolean))).toEqual([
    ['Penfra', 'CFO', 'Not before April.'],
    ['Truvo', 'CMO', 'We lose eleven seats.'],
  ])
})

/**
 * Leaves the current folder and comes back, so that a test can see what goes on meanwhile. Waiting
 * for the welcome text makes sure that the page has really changed before it returns. The added
 * folder is removed at the end, which lets the next call add it afresh.
 */
async function visitAnotherWorkspace() {
  const id = await page.evaluate(async (folder) => {
    const { id } = await window.kelvoOS.addWorkspace(folder)
    await window.kelvoOS.setActiveWorkspace(id)
    return id
  }, agents.folder)
  await page.getByText('Welcome to Orrelin OS.').waitFor()
  await page.evaluate(async (id) => {
    await window.kelvoOS.setActiveWorkspace('__brackwell__')
    await window.kelvoOS.removeWorkspace(id)
  }, id)
}

const isFocused = (element: Element) => element === document.activeElement

/** Follows a build from the request to the files that it changed. */
async function seeBuildThrough(title: string) {
  // The first script is the plan, the second the session that builds it. That session stops twice
  // for input, clearing the screen in between with the usual terminal codes, then reports and
  // stays running.
  agents.play('claude', claudeReply('## Goal\nA page for the second class.'), [
    { print: 'Trust this folder?\n ❯ No, exit\n enter to confirm' },
    { hear: true },
    { print: '\x1b[2J\x1b[HWhich title?' },
    { hear: true },
    { report: { title, body: 'It lists *four* evenings.', files: ['site/class.md'] } },
    { hang: true },
  ])
  await page.getByRole('radio', { name: 'Build' }).check()
  const composer = page.getByRole('textbox', { name: 'Message to Hadrel' })
  await composer.fill('Make a page')
  await composer.press('Enter')
  const spec = page.getByRole('textbox', { name: 'Build spec (editable)' })
  // The plan is changed by hand just before a reload. The sentence has to survive that and reach
  // the building agent, which the last line of this function checks.
  await spec.fill(`${await spec.inputValue()}\nIt says who teaches.`)
  await page.reload()
  await page.getByRole('tab', { name: 'Boardroom' }).click()
  await page.getByRole('button', { name: 'Build this' }).click()

  // The room keeps the workbench of an earlier build, so the newest one is taken.
  const work = page.getByRole('region', { name: "Hadrel's workbench" }).last()
  await work.getByText('live', { exact: true }).waitFor()
  await visitAnotherWorkspace()
  // The session is waiting at its first question, so these words are held back and stay in the
  // composer. Once Enter in the terminal has settled that question, a second Enter in the composer
  // sends them.
  await composer.fill('Evenings at the wheel')
  await composer.press('Enter')
  await page.getByText("Hadrel's session asks something first.").waitFor()
  await work.getByRole('button', { name: 'Type into the terminal' }).click()
  // Enter goes to whatever has the focus, so the terminal must have it first.
  await expect.poll(() => work.locator('textarea').evaluate(isFocused)).toBe(true)
  await page.keyboard.press('Enter')
  await work.getByText('Which title?').waitFor()
  await composer.press('Enter')
  // Names match by part, so `Page written` would also find `Page written anew`. The shorter title
  // therefore has to be the one of the first build.
  const report = page.getByRole('region', { name: title })
  await report.getByText('site/class.md').waitFor()
  // The program is still hanging at this point: the report makes the work done, not the end of the
  // process.
  await work.getByText('done', { exact: true }).waitFor()
  expect(agents.calls('claude')[1]!.args.at(-1)).toContain('It says who teaches.')
}

test('a plan becomes work in sight that reports back, and so does the next after a reload', async () => {
  await enter('Hadrel')
  await seeBuildThrough('Page written')
  await askToReload(page, 'Reload')
  await page.getByRole('tab', { name: 'Boardroom' }).click()
  await page.getByRole('region', { name: 'Page written' }).waitFor()
  await page.getByText('Session ended.').waitFor()
  await seeBuildThrough('Page written anew')
})

test('a new chat ends the program that drafts a plan, and the next words are sent', async () => {
  await enter('Truvo')
  // The first program does not end by itself, so its process can disappear only because the new
  // chat ends it. The second script is for the question asked afterwards.
  agents.play('claude', [{ deaf: true }, { hang: true }], claudeReply('Gladly.'))
  await page.getByRole('radio', { name: 'Build' }).check()
  const composer = page.getByRole('textbox', { name: 'Message to Truvo' })
  await composer.fill('Make a poster')
  await composer.press('Enter')
  await expect.poll(() => agents.calls('claude').length).toBe(1)
  // The poll above has seen exactly one call, which is what the cast to a tuple of one relies on.
  const [{ pid }] = agents.calls('claude') as [AgentCall]
  await page.getByRole('button', { name: 'New chat' }).click()
  await expect.poll(() => isRunning(pid)).toBe(false)
  await page.getByRole('radio', { name: 'Consult' }).check()
  await composer.fill('Who are you?')
  await composer.press('Enter')
  await page.getByText('Gladly.').waitFor()
  expect(await page.getByText('Make a poster').count()).toBe(0)
})

/**
 * Signal 0 delivers nothing and just tests whether the process can be signalled. `process.kill`
 * returns true if so and throws if there is no such process, hence the catch.
 */
function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('a reply goes on behind another folder, and what a reload leaves of it can be asked for again', async () => {
  await enter('Wescot')
  const log = page.getByRole('log', { name: 'Conversation with Wescot' })
  // Gives `word0` to `word39`. An early word shows that the reply has begun, and `word39` can
  // appear only at its end.
  const words = Array.from({ length: 40 }, (_, at) => `word${at}`).join(' ')
  const reply = claudeReply(words, { pauseMs: 100 })
  const ask = async (text: string, ...parts: Step[][]) => {
    agents.play('claude', ...parts)
    await page.getByRole('textbox', { name: 'Message to Wescot' }).fill(text)
    await page.keyboard.press('Enter')
    await log.getByText('word3 ').last().waitFor()
  }
  await ask('What do we know?', reply)
  // The reply has dozens of pauses ahead of it here, so it must go on while its folder is out of
  // sight.
  await visitAnotherWorkspace()
  await log.getByText('word39').waitFor()
  await page.getByRole('button', { name: 'New chat' }).click()
  // The focus is in the composer again.
  await page.keyboard.type('And')
  expect(await page.getByRole('textbox', { name: 'Message to Wescot' }).inputValue()).toBe('And')

  // Only the first words of the reply: the reload finds it unfinished, however late it comes.
  await ask('What else?', [...reply.slice(0, 20), { hang: true }], reply)
  // The app asks first, since the work of the last build still runs.
  await askToReload(page, 'Reload')
  await page.getByRole('tab', { name: 'Boardroom' }).click()
  await log.getByText('word3 ').waitFor()
  await log.getByText('Not finished').waitFor()
  await log.getByRole('button', { name: 'Retry' }).click()
  await log.getByText('word39').waitFor()
  // Retry sends the same words again, without the operator typing them: two calls with equal
  // input.
  expect(agents.calls('claude').map(({ input }) => input)).toEqual(['What else?', 'What else?'])
})

test('what is said in two windows stands in both, also what one of them says into a reply', async () => {
  const other = await openWindow(page)
  // Registered at once, so that the window is also closed when a later step of the test fails.
  onTestFinished(() => other.close())
  await openView(other, 'Boardroom')
  const windows = [page, other]
  for (const window of windows) await enter('Lumo', window)
  const ask = async (window: Page, text: string) => {
    await window.getByRole('textbox', { name: 'Message to Lumo' }).fill(text)
    await window.keyboard.press('Enter')
  }
  const log = (window: Page) => window.getByRole('log', { name: 'Conversation with Lumo' })
  const said = (window: Page) => log(window).locator('p').allInnerTexts()

  // After its first word, the second reply waits until it has been in another question's way.
  const reply = claudeReply('Blue, as last year.').toSpliced(3, 0, { await: 'refused' })
  agents.play('claude', claudeReply('A vase.'), reply)
  await ask(page, 'What next?')
  await log(page).getByText('A vase.').waitFor()
  await ask(other, 'Which colour?')
  await log(other).getByText('Blue,').waitFor()
  // There is no script for this question, because it must not reach an agent while the other
  // window waits for its reply. It stays in the talk all the same, as the last entry in both
  // windows.
  await ask(page, 'And when?')
  await log(page).getByText('Lumo is already replying in another open chat.').waitFor()
  writeFileSync(join(agents.folder, 'refused'), '')
  const talk = ['What next?', 'A vase.', 'Which colour?', 'Blue, as last year.', 'And when?']
  for (const window of windows) await expect.poll(() => said(window)).toEqual(talk)

  await other.getByRole('button', { name: 'New chat' }).click()
  for (const window of windows) await log(window).getByText('Talk to Lumo').waitFor()
})

/** Has the agent of a room build something, which takes for ever. */
async function putToWork(room: string, window: Page): Promise<AgentCall> {
  await enter(room, window)
  // Plan first, then a build that hangs, so the caller gets a process that is still running. There
  // must be no earlier workbench in the chat, since the lookup below accepts just one.
  agents.play('claude', claudeReply('## Goal'), [{ hang: true }])
  await window.getByRole('radio', { name: 'Build' }).check()
  await window.getByRole('textbox', { name: `Message to ${room}` }).fill('Make a page')
  await window.keyboard.press('Enter')
  await window.getByRole('button', { name: 'Build this' }).click()
  await window
    .getByRole('region', { name: `${room}'s workbench` })
    .getByText('live')
    .waitFor()
  // The label can show before the second call has been recorded. After this wait, index 1 is there
  // to be returned.
  await expect.poll(() => agents.calls('claude').length).toBe(2)
  return agents.calls('claude')[1]!
}

test('disconnecting a folder ends its agents also in a hidden chat of another window', async () => {
  const { id } = await page.evaluate((folder) => window.kelvoOS.addWorkspace(folder), agents.folder)
  const other = await openWindow(page)
  onTestFinished(() => other.close())
  await openView(other, 'Boardroom')
  const agent = await putToWork('Ithra', other)
  // Puts the chat out of sight in its own window. The folder is then removed from the first
  // window, and the process has to end nevertheless.
  await openView(other, 'Settings')
  await page.evaluate((id) => window.kelvoOS.removeWorkspace(id), id)
  await expect.poll(() => isRunning(agent.pid)).toBe(false)
})

testWithTmux(
  'closing the chats ends the agents there, also work that outlives the app',
  async () => {
    await page.evaluate((core) => window.kelvoOS.setFolderPolicy(core, { cloud: true }), app.core)
    const agent = await putToWork('Ithra', page)

    // The wait starts before the key is pressed, or the dialog could come too early for it. The
    // press is not awaited until the question has been answered, because an open dialog holds up
    // the page.
    const asked = page.waitForEvent('dialog')
    const closed = page.keyboard.press('Control+w')
    const question = await asked
    expect(question.message()).toMatch(/running terminals? in it will end/)
    await question.accept()
    await closed
    await expect.poll(() => isRunning(agent.pid)).toBe(false)
    await openView(page, 'Boardroom')
    await page.getByText('Session ended.').waitFor()
  },
)
