import { appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { openView } from '../stand-ins/open-view.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import { claudePrompt, createStandInAgents } from '../stand-ins/stand-in-agents.ts'

const agents = createStandInAgents()
let app: RealApp
let page: Page

beforeAll(async () => {
  // Sessions are shells in which the program is called by its name.
  writeFileSync(join(agents.folder, '.bash_profile'), `PATH="${agents.folder}:$PATH"\n`)
  // `On it.` is printed only after a line was sent, which lets a test tell typed text from sent
  // text.
  agents.play('claude', [...claudePrompt('What shall we do?'), { hear: true }, { print: 'On it.' }])
  app = await startRealApp('inherit', { ...agents.environment, HOME: agents.folder })
  page = app.page
  await enterWorkbench(page)
  await openView(page, 'Agents')
  await page.getByText('Core linked — 8 agents in registry').waitFor()
})
afterAll(async () => {
  await app?.stop()
  agents.remove()
})

/**
 * A string fits anywhere in a button's name, whatever its case. The patterns that begin with `^`
 * are for buttons known by how their name starts.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name }).click()
const announced = (text: string) => page.getByText(text).waitFor()

test('a chat runs in a terminal, is saved at its end and goes on from there', async () => {
  await press(/^Hadrel, /)
  await press('Start a session')
  await announced('What shall we do?')
  await press('End session')
  await press('Back to Agents')
  const rail = page.getByRole('navigation', { name: 'Recent agent sessions' })
  await rail.getByRole('button', { name: 'Agent chat — Hadrel' }).click()
  await press('Continue this thread')
  await announced('Starter typed into the session — press Enter to send.')
  // The starter stands in the terminal but was not sent, so the agent has heard nothing. Its
  // answer may come only after Enter.
  expect(await page.getByText('On it.').count()).toBe(0)
  await page.keyboard.press('Enter')
  await announced('On it.')
  const prompt = page.getByRole('textbox', { name: /^Compose prompt/ })
  await prompt.fill('true')
  await press('Send prompt to agent')
  // Typed without clicking anywhere: after sending, the keyboard has to be back in the prompt box.
  await page.keyboard.type('And now?')
  expect(await prompt.inputValue()).toBe('And now?')

  await press('Back to Agents')
  await press(/^Oskin, /)
  await announced('Chat ✓')
  await press('Back to Agents')
  await press('Hand off…')
  await page.getByRole('dialog').getByRole('button', { name: 'Oskin' }).click()
  await press('Hand off to Oskin')
  await press('Open file drawer')
  const files = page.getByPlaceholder('Search files…')
  // The search field holds the focus while the starter is typed into the session. Neither may
  // disturb the other, so the keys typed afterwards still land in the field. It has a single line,
  // so the final Enter adds nothing to its value.
  await files.focus()
  await announced('Starter typed into the session — press Enter to send.')
  await announced("Picking up from Hadrel: read Hadrel's latest saved session")
  await page.keyboard.type('Typed on\n')
  expect(await files.inputValue()).toBe('Typed on')
  await press('Close file drawer')
  await press('End session')
  await press('Back to Agents')
})

test('single keys work the roster, Escape undoes one thing at a time, and fields keep their keys', async () => {
  const search = page.getByRole('searchbox')
  await page.keyboard.press('/')
  // `p` and `?` are shortcuts of the roster, as used below, but in a field they are plain text.
  await page.keyboard.type('p?s')
  expect(await search.inputValue()).toBe('p?s')
  await search.fill('a')
  await page.getByRole('button', { name: /^Worked this week/ }).click()
  await page.keyboard.press('?')
  const help = page.getByRole('region', { name: 'Agents tab help' })
  await help.waitFor()

  // Three things are open by now: a search, a filter and the help. Each Escape takes back the
  // latest one, so after the second the search must still hold its `a`.
  await page.keyboard.press('Escape')
  await help.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await announced('Filter cleared — showing all 8 officers.')
  expect(await search.inputValue()).toBe('a')
  await page.keyboard.press('Escape')
  expect(await search.inputValue()).toBe('')

  await page.getByRole('button', { name: /^Oskin, / }).focus()
  // The arrow moves from Oskin to the next card, Truvo, and the single keys that follow act on
  // that one.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('i')
  await page.getByRole('dialog', { name: 'Truvo — source of truth' }).waitFor()
  // Pressed once with the dialog open and once after it is closed. The message must then be that
  // of a pin.
  await page.keyboard.press('p')
  await page.keyboard.press('Escape')
  await page.keyboard.press('p')
  await announced('Pinned Truvo.')
  await page.keyboard.press('c')
  await page.getByRole('textbox', { name: /Truvo/ }).waitFor()
  // The chat with Truvo has replaced the roster, which the next test needs.
  await openView(page, 'Agents')
})

test('notes on a skill outlive a reload before they are saved, and an update after', async () => {
  const openSkill = async () => {
    await press(/^Wescot, /)
    // The button's word depends on whether the skill is installed, and either leads to the notes.
    await press(/^(Install|Customize): research-core/)
  }
  const notes = page.getByRole('textbox', { name: 'Personalization' })
  await openSkill()
  await notes.fill('Only small batches.')
  // The draft is kept a moment after it is typed. A reload before the page state names this skill
  // could lose it.
  await page.waitForFunction(async () =>
    JSON.stringify(await window.kelvoOS.openPageState()).includes('wescot/research-core'),
  )
  await page.reload()
  await page.getByRole('tab', { name: 'Agents' }).click()
  await openSkill()
  expect(await notes.inputValue()).toBe('Only small batches.')
  await press('Save personalization')
  await announced('personalization saved locally')

  // Changes the skill's source in the Core, so that it differs from what was installed and an
  // update is offered.
  appendFileSync(join(app.core, 'agents/wescot/skills/research-core/SKILL.md'), '\nAsk twice.\n')
  await press('Back to Agents')
  await press(/^Wescot, /)
  await press('Update: research-core')
  await notes.waitFor()
  // The notes come back from the saved file, here with a line break at the end that was not typed.
  expect(await notes.inputValue()).toBe('Only small batches.\n')
})
