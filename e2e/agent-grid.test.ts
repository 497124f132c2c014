import { mkdirSync, mkdtempSync, realpathSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect } from 'vitest'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { endPersistentWork, launchApp, type RealApp } from '../stand-ins/real-app.ts'
import { removeFolder } from '../stand-ins/remove-folder.ts'
import { createStandInAgents, type Step } from '../stand-ins/stand-in-agents.ts'
import { probeTerminal } from '../stand-ins/terminal-probe.ts'
import { testWithTmux } from '../stand-ins/tmux.ts'

let folder: string
let data: string
let core: string
/**
 * Replaced whenever a test kills the app and launches it again, so helpers must read it at the
 * time of the call. The Core's path is kept apart in `core`, as it stays the same across launches.
 */
let app: Omit<RealApp, 'core'>
const agents = createStandInAgents()

// The folder is a cloud one, and each test goes on with the card of the one before: all need tmux.
beforeAll(async () => {
  // The temporary folder may lie behind a symbolic link. A later test compares the working folders
  // of sessions with paths built from this one, so it has to be the real path.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-grid-')))
  data = join(folder, 'data')
  core = createFixtureCore(join(folder, 'workspace', 'core'))
  app = await launchApp(core, data, 'inherit', agents.environment)
  // The folder becomes a cloud one before the first session starts, so that the shell opened below
  // is already one that outlives the app.
  await app.page.evaluate((root) => window.kelvoOS.setFolderPolicy(root, { cloud: true }), core)
  await enterWorkbench(app.page)
  await app.page.getByText('No live sessions.').waitFor()
  await app.page.keyboard.press('5')
  await card('Terminal').waitFor()
})
afterAll(async () => {
  // Persistent sessions live on without the app, so stopping it does not end them. They are ended
  // separately, and before the folder goes in which they work. The `?.` covers a setup that failed
  // before the app was there.
  await app?.stop()
  await endPersistentWork(data)
  await removeFolder(folder)
  agents.remove()
})

/**
 * Builds the locator afresh from the current `app`. One kept from before a relaunch would still
 * point at the page of the killed app.
 */
const card = (name: string) => app.page.getByRole('article', { name, exact: true })

const shown = async (terminalCard: Locator) => (await probeTerminal(terminalCard)).visibleText

/**
 * Takes the number of the last whole line of the form `count-12` in view, or 0 while there is
 * none. The typed command does not match, since its `count-$i` has no digits: with `count-7` and
 * `count-8` on screen the result is 8.
 */
async function lastCount(terminalCard: Locator): Promise<number> {
  return Number([...(await shown(terminalCard)).matchAll(/^count-(\d+)$/gm)].at(-1)?.[1] ?? 0)
}

testWithTmux(
  'a card of a cloud folder counts on while the app is killed, and takes typing again',
  async () => {
    await card('Terminal').locator('.xterm').click()
    // Each round waits up to a tenth of a second for a typed word, so the count grows by at most
    // about ten a second and 9999 rounds last over a quarter of an hour, far longer than a
    // relaunch takes. A word that is heard ends the loop.
    await app.page.keyboard.type(
      'for i in $(seq 9999); do echo count-$i; read -t 0.1 word && echo heard-$word && break; done\n',
    )
    await expect.poll(() => lastCount(card('Terminal'))).toBeGreaterThan(3)
    const before = await lastCount(card('Terminal'))
    const session = await card('Terminal').getAttribute('data-session-id')

    // SIGKILL gives the app no chance to save or tidy up. The new launch gets the same Core and
    // data folder, so it can only find the session by what was kept before.
    app.process.kill('SIGKILL')
    app = await launchApp(core, data, 'inherit', agents.environment)

    await card('Terminal').locator('.xterm').click()
    // The same id shows that the card went back to its old session instead of opening a new one,
    // and the higher count shows that the loop kept running.
    expect(await card('Terminal').getAttribute('data-session-id')).toBe(session)
    await expect.poll(() => lastCount(card('Terminal'))).toBeGreaterThan(before)
    await app.page.keyboard.type('again\n')
    // The first letters are lost if the time of a `read` is up just then.
    await expect.poll(() => shown(card('Terminal'))).toMatch(/^heard-/m)
  },
)

testWithTmux('the card of another folder keeps its shell while it is out of sight', async () => {
  const { page } = app
  await card('Terminal').locator('.xterm').click()
  // Stops whatever the test before may have left running or half typed, so that the next line
  // starts at a prompt.
  await page.keyboard.press('Control+C')
  // `MARK` is neither exported nor written to a file, so only this very shell can print it later.
  await page.keyboard.type('clear; MARK=kept\n')
  const shop = join(folder, 'workspace', 'shop')
  mkdirSync(shop)
  const activeId = await page.evaluate(async (shop) => {
    // The active folder is asked for before the second one is added and made active, since its id
    // is the way back.
    const { activeId } = await window.kelvoOS.listWorkspaces()
    const { id } = await window.kelvoOS.addWorkspace(shop)
    await window.kelvoOS.setActiveWorkspace(id)
    return activeId
  }, shop)
  // This text shows that the other folder is in view and the card is gone. Switching back sooner
  // could pass without the card ever having been out of sight.
  await page.getByText('No live sessions.').waitFor()
  await page.evaluate((id) => window.kelvoOS.setActiveWorkspace(id), activeId)
  await card('Terminal').locator('.xterm').click()
  await page.keyboard.type('echo $MARK\n')
  // With a line break on both sides only a line of output fits, not a command that happens to hold
  // the word.
  await expect.poll(() => shown(card('Terminal'))).toContain('\nkept\n')
})

testWithTmux('on a zoomed canvas the link under the pointer opens', async () => {
  const { page } = app
  writeFileSync(join(core, 'lines.txt'), 'first\nsecond\nthird\n')
  // Nothing is clicked first: the keyboard is still in the terminal from the test before. The
  // empty lines push the link down, where a wrong scale between pixels and rows would hit another
  // row.
  await page.keyboard.type('clear; for i in 1 2 3 4 5 6 7 8 9; do echo; done; echo ./lines.txt:2\n')
  await expect.poll(() => shown(card('Terminal'))).toContain('\n./lines.txt:2\n')
  const rows = (await shown(card('Terminal'))).split('\n')
  const screen = (await card('Terminal').locator('.xterm-screen').boundingBox())!
  // The box is measured in pixels of the window, so the zoom is already in it. Half a row is added
  // to hit the middle of the line: on a screen 480 high with 24 rows, a link at index 9 is clicked
  // at 9.5 × 480 / 24 = 190 below the top.
  await page.mouse.click(
    screen.x + 20,
    screen.y + ((rows.indexOf('./lines.txt:2') + 0.5) * screen.height) / rows.length,
  )
  await page.locator('.cm-activeLine', { hasText: 'second' }).waitFor()
  // The file has opened in a tab of its own, and the next test needs the grid again.
  await page.getByRole('tab', { name: 'Constellation' }).click()
})

testWithTmux(
  'on a zoomed canvas the wheel over a terminal goes back through its history',
  async () => {
    const { page } = app
    await card('Terminal').locator('.xterm').click()
    await page.keyboard.type('clear; seq 500\n')
    await expect.poll(() => shown(card('Terminal'))).toContain('\n500\n')
    await card('Terminal').locator('.xterm').hover()
    // A negative distance goes back in the history, which moves the last number out of view. The
    // way forward is twice as long, so it reaches the end even if the two directions do not scroll
    // by quite the same amount.
    await page.mouse.wheel(0, -400)
    await expect.poll(() => shown(card('Terminal'))).not.toContain('\n500\n')
    await page.mouse.wheel(0, 800)
    await expect.poll(() => shown(card('Terminal'))).toContain('\n500\n')
  },
)

testWithTmux(
  'a program that fills the screen of a small card leaves nothing above it',
  async () => {
    const { page } = app
    const terminal = card('Terminal')
    await terminal.locator('.xterm').click()
    // The sequence switches to the alternate screen, which full-screen programs use and which
    // keeps no history. The hundred lines that follow must therefore leave `baseY`, the number of
    // lines above the screen, at 0.
    await page.keyboard.type("printf '\\e[?1049h'; seq 100\n")
    await expect.poll(() => shown(terminal)).toContain('\n100\n')
    expect(await probeTerminal(terminal)).toMatchObject({ baseY: 0 })
    // Back to the normal screen, which the tests after this one type into. The numbers vanish with
    // the alternate one.
    await page.keyboard.type("printf '\\e[?1049l'\n")
    await expect.poll(() => shown(terminal)).not.toContain('\n100\n')
  },
)

testWithTmux('space moves the canvas, also when a button was pressed last', async () => {
  const { page } = app
  const help = page.getByRole('button', { name: 'Agent Grid help' })
  // Opens the help and closes it again, which leaves the button as the last thing pressed. Space
  // would normally press a focused button once more.
  await help.click()
  await help.click()
  const before = (await card('Terminal').boundingBox())!
  await page.keyboard.down('Space')
  await page.mouse.move(before.x + 100, before.y + 100)
  await page.mouse.down()
  await page.mouse.move(before.x + 130, before.y + 140)
  await page.mouse.up()
  await page.keyboard.up('Space')
  // The pointer went from 100, 100 to 130, 140 within the card, so the card must have moved by
  // exactly 30 and 40. No dialog may be open either, or Space would have pressed the button as
  // well.
  expect(await card('Terminal').boundingBox()).toMatchObject({ x: before.x + 30, y: before.y + 40 })
  expect(await page.getByRole('dialog').count()).toBe(0)

  // The other side of the rule: once the keyboard has been used to move about, Space on the
  // focused button presses it.
  await page.keyboard.press('Tab')
  await help.focus()
  await page.keyboard.press('Space')
  await page.getByRole('dialog', { name: 'Agent Grid help' }).waitFor()
  await page.keyboard.press('Escape')
})

testWithTmux(
  'keys lead out of a terminal, past it and to controls that lie beside the view',
  async () => {
    const { page } = app
    const terminal = card('Terminal').getByRole('textbox', { name: 'Terminal input' })
    const end = card('Terminal').getByRole('button', { name: 'End session' })
    // Sends a key and waits until the given element has the focus. The comparison runs inside the
    // page, where `document.activeElement` is, and is polled because the focus may move a moment
    // after the key.
    const press = async (key: string, reached: Locator) => {
      await page.keyboard.press(key)
      await expect.poll(() => reached.evaluate((one) => one === document.activeElement)).toBe(true)
    }
    const pane = card('Terminal').getByRole('region', { name: 'Terminal session' })
    await card('Terminal').locator('.xterm').click()
    // Control+Enter changes between the terminal's input and the region around it. From the region
    // Tab leads on past the card, and Shift+Tab from beyond leads back into the input.
    await press('Control+Enter', pane)
    await press('Tab', page.getByRole('button', { name: 'Hide minimap' }))
    await press('Shift+Tab', terminal)
    await press('Control+Enter', pane)
    await press('Control+Enter', terminal)
    await press('Control+Enter', pane)

    await page.mouse.move(400, 400)
    // Moves the canvas so far that the card lies well outside the view. Its button must still be
    // reached by key, and the view must then come to it.
    await page.mouse.wheel(-9000, -9000)
    await press('Shift+Tab', end)
    await expect.poll(async () => (await end.boundingBox())!.x).toBeLessThan(2000)
    const canvas = page.getByRole('region', { name: 'Canvas' })
    // A browser scrolls a focused element into view by itself. Zeros here mean that the region was
    // not scrolled, so it was the canvas that moved its content.
    expect(await canvas.evaluate(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop])).toEqual([
      0, 0,
    ])
  },
)

testWithTmux(
  'a click into a terminal that is partly out of sight leaves the view as it is',
  async () => {
    const { page } = app
    const placed = async () => (await card('Terminal').boundingBox())!
    const before = await placed()
    // With the keyboard on the canvas, Space starts a drag instead of being typed into the
    // terminal.
    await page.getByRole('region', { name: 'Canvas' }).focus()
    await page.keyboard.down('Space')
    await page.mouse.move(before.x + 100, before.y + 100)
    await page.mouse.down()
    await page.mouse.move(before.x + 100, before.y - 50)
    await page.mouse.up()
    await page.keyboard.up('Space')
    const after = await placed()
    // The drag ends 150 higher than it began, from 100 below the card's old top to 50 above it.
    // The card's upper part may now be cut off, so the click below aims near its lower edge.
    expect(after.y).toBe(before.y - 150)
    await page.mouse.click(after.x + 100, after.y + after.height - 50)
    await page.keyboard.type('echo here\n')
    await expect.poll(() => shown(card('Terminal'))).toContain('\nhere\n')
    expect(await placed()).toEqual(after)
    // Brings the card back into view, so that the next test can work with it.
    await page.keyboard.press('Control+0')
    await expect.poll(async () => (await placed()).y).toBeGreaterThan(0)
  },
)

testWithTmux('closing a card ends its work for good', async () => {
  const { page } = app
  const asked = page.waitForEvent('dialog')
  // The click is not awaited yet: the question holds the page up until it is answered, so waiting
  // for the click first would never end. The listener is set before the click for the same reason.
  const closed = card('Terminal').getByRole('button', { name: 'End session' }).click()
  const question = await asked
  expect(question.message()).toContain('This kills the persistent tmux session itself')
  await question.accept()
  await closed
  await page.getByText('No live sessions.').waitFor()
  // The card going away is not enough. The list of tmux sessions must be empty too, as a session
  // left there would work on unseen.
  await expect
    .poll(() => page.evaluate(() => window.kelvoOS.listTmuxWorkSessions()))
    .toEqual({ ok: true, sessions: [] })
})

testWithTmux(
  'an agent that is not installed is no failed session, and starts once it is',
  async () => {
    const { page } = app
    const sessions = () => page.evaluate(() => window.kelvoOS.listLiveSessions())
    const before = await sessions()
    await page.keyboard.press('Control+3')
    await card('Kimi').getByText("Kimi isn't installed yet").waitFor()
    // The card is there with its message, yet the number of sessions has to be the same as before
    // the key.
    expect((await sessions()).sessions.length).toBe(before.sessions.length)
    // Plays the part of the installation. The last step keeps the agent running, so that there is
    // a session to end afterwards.
    agents.play('kimi', [{ print: 'At work' }, { hang: true }])
    await card('Kimi').getByRole('button', { name: 'Try again' }).click()
    await expect.poll(() => shown(card('Kimi'))).toContain('At work')
    page.once('dialog', (question) => void question.accept())
    await card('Kimi').getByRole('button', { name: 'End session' }).click()
    await card('Kimi').waitFor({ state: 'detached' })
  },
)

testWithTmux(
  'beside the Core, sessions start as the pill says of the folder that they start in',
  async () => {
    const { page } = app
    const shop = join(folder, 'workspace', 'shop')
    const setCloud = (cloud: boolean) =>
      page.evaluate(([root, cloud]) => window.kelvoOS.setFolderPolicy(root, { cloud }), [
        shop,
        cloud,
      ] as const)
    await setCloud(true)
    // Reduces each session to its folder and whether it is persistent, the two things that the
    // pill decides or describes here.
    const found = async () => {
      const { sessions } = await page.evaluate(() => window.kelvoOS.listLiveSessions())
      return sessions.map(({ cwd, persistent }) => [cwd, persistent])
    }
    // The new policy has to reach the page first. A key pressed sooner could start a session under
    // the old one.
    await page.getByRole('button', { name: 'Next spawns: cloud (click for local)' }).waitFor()
    await page.keyboard.press('Control+5')
    await expect.poll(found).toEqual([[shop, true]])
    // Only the next start changes: the cloud session stays persistent, and the second one is added
    // as `[shop, false]`.
    await page.getByRole('button', { name: 'Next spawns: cloud (click for local)' }).click()
    await page.keyboard.press('Control+5')
    await expect.poll(found).toEqual([
      [shop, true],
      [shop, false],
    ])
    // "Kill all" ends the sessions that the page knows of, and it learns of a new one last.
    await expect.poll(() => page.locator('[data-session-id]').count()).toBe(2)
    page.once('dialog', (question) => void question.accept())
    await page.getByRole('button', { name: 'Kill all' }).click()
    await expect.poll(found).toEqual([])
    // The policy would outlast this test, and the next one expects the pill to say local.
    await setCloud(false)
  },
)

testWithTmux(
  'agents sent to a task or by a brief work on while the app is killed, under their names',
  async () => {
    // The agent hands work to a subagent, asks, waits for one line and then stays open. It is thus
    // in the middle of its script when the app is killed.
    const part = (subagent: string): Step[] => [
      { delegate: subagent },
      { print: 'What first?' },
      { hear: true },
      { print: 'On it' },
      { hang: true },
    ]
    // Two scripts for two starts, in this order: the task's agent plays the first and the brief's
    // agent the second.
    agents.play('claude', part('Ask the potter'), part('Read the list'))
    await app.page.evaluate(() => window.kelvoOS.taskAdd(undefined, { title: 'Write the offer' }))
    await app.page.reload()
    // The key is meant for the grid, though that is only about to load.
    await app.page.locator('[data-dock="top"]').waitFor()
    await app.page.keyboard.press('Control+t')
    // Both agents have to be cloud sessions, or they would not live through the kill below.
    await app.page.getByRole('button', { name: 'Next spawns: local (click for cloud)' }).click()
    await app.page.getByRole('button', { name: 'Write the offer' }).click()
    await expect.poll(() => shown(card('Write the offer'))).toContain('What first?')
    const asked = app.page.waitForEvent('dialog')
    const pressed = app.page.keyboard.press('Control+Shift+t')
    // The two spaces must reach the agent as typed, as the check of its last argument shows, while
    // the card is found under a name with one.
    await (await asked).accept('Check the  prices')
    await pressed
    await expect.poll(() => shown(card('Check the prices'))).toContain('What first?')
    expect(agents.calls('claude').map(({ args }) => args.at(-1))).toEqual([
      expect.stringContaining('THE BRIEF:\nWrite the offer\n'),
      expect.stringContaining('THE BRIEF:\nCheck the  prices\n'),
    ])

    app.process.kill('SIGKILL')
    app = await launchApp(core, data, 'inherit', agents.environment)
    await card('Write the offer').waitFor()
    await card('Check the prices').locator('.xterm').click()
    // The agent is still waiting at its `hear` step, so one typed line lets it go on to `On it`.
    await app.page.keyboard.type('go\n')
    await expect.poll(() => shown(card('Check the prices'))).toContain('On it')
  },
)

testWithTmux(
  'each of them keeps its own subagents, and none comes back once all are killed',
  async () => {
    const { page } = app
    // Keeps only the names from the census: `{ s1: [{ name: 'Sweep' }] }` becomes `{ s1: ['Sweep']
    // }`. The `adopted` list is passed on as it is.
    const subagents = async () => {
      const { children, adopted } = await page.evaluate(() => window.kelvoOS.agentCensus())
      const names = Object.entries(children).map(([id, list]) => [id, list.map(({ name }) => name)])
      return { children: Object.fromEntries(names), adopted }
    }
    // `Promise.all` answers in the order of the names, so each id belongs to the title it was
    // asked for.
    const [offer, prices] = await Promise.all(
      ['Write the offer', 'Check the prices'].map((name) =>
        card(name).getAttribute('data-session-id'),
      ),
    )
    await expect.poll(subagents).toEqual({
      children: { [offer!]: ['Ask the potter'], [prices!]: ['Read the list'] },
      adopted: [],
    })
    page.once('dialog', (question) => question.accept())
    await page.getByRole('button', { name: 'Kill all' }).click()
    // Subagents must leave the census with their sessions and not turn up under `adopted` instead.
    await expect.poll(subagents).toEqual({ children: {}, adopted: [] })
  },
)

testWithTmux('an agent that is ended right after its start is no stranger afterwards', async () => {
  const { page } = app
  agents.play('claude', [{ delegate: 'Sweep' }, { print: 'Sweeping' }, { hang: true }])
  const started = page.evaluate(() => window.kelvoOS.launchAgentWork('hadrel', null, 'Sweep', {}))
  const { sessionId: id = '' } = (await started) as { sessionId?: string }
  const tails = () => page.evaluate(() => window.kelvoOS.sessionTails())
  // The script delegates before it prints, so this text means that the subagent has already been
  // started.
  await expect.poll(async () => (await tails()).tails[id]?.tail).toContain('Sweeping')
  await page.evaluate((id) => window.kelvoOS.terminalKill(id), id)
  // Taken after the kill. A census made earlier could be empty of strangers merely because it had
  // not looked yet, so only one generated later counts.
  const ended = Date.now()
  const census = () => page.evaluate(() => window.kelvoOS.agentCensus())
  await expect.poll(census).toSatisfy((answer) => answer.ok && answer.generatedAt > ended)
  expect(await census()).toMatchObject({ adopted: [] })
})
