// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { SessionMeta } from '../../shared/terminals/types.ts'
import { pageState } from '../page-state.ts'
import { offerScreenCopies } from '../terminals/screen-copies.ts'
import { forgetAll } from '../test-page-state.ts'
import { createAgentsScreen } from './agents-screen.ts'
import { readCoreStatus } from './core-link/core-status.ts'
import { describeCoreLinkChip } from './core-link/core-words.ts'
import { buildRegistryOnlyPersona } from './core-link/registry-persona.ts'
import { storedTour } from './guidance/tour-state.ts'
import { findTourTarget } from './guidance/tour-target.ts'
import { SAMPLE_AGENT_SESSION } from './sessions/sample-session.ts'

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))

beforeEach(() => {
  vi.useFakeTimers()
  forgetAll()
})
afterEach(() => void vi.useRealTimers())

const NOT_PROVISIONED = { ok: false as const, error: 'ENOENT: no such file or directory' }

function setup(members: Partial<KelvoOS> = {}) {
  const terminalWrite = vi.fn<(sessionId: string, data: string) => void>()
  const bridge = {
    agentChat: async (id: string) => ({
      ok: true,
      cwd: `/business/core/agents/${id}`,
      command: 'claude',
      name: '',
    }),
    listSessions: async () => ({ ok: true, sessions: [] }),
    terminalWrite,
    ...members,
  }
  const screen = createAgentsScreen({
    bridge: bridge as unknown as KelvoOS,
    storage: { write() {}, remove() {}, load: async () => null },
    root: { current: document.body },
    onNavigate() {},
  })
  return { screen, terminalWrite, state: () => screen.state.get() }
}

const saved = (agent: string): SessionMeta => ({
  ...SAMPLE_AGENT_SESSION,
  agent,
  file: `${agent}.md`,
})

test.each(['{"pins":', '[]', '"text"', '{"steps":1,"sort":"constructor","perAgent":{"a":0}}'])(
  'page storage that holds %s reads as nothing',
  (damaged) => {
    const fresh = setup().state()
    const names = ['roster', 'coreStatus', 'sessionsSeen', 'tour', 'next']
    for (const name of names) pageState.write(`orrelin.agents.${name}.v1`, damaged)
    expect(setup().state()).toEqual(fresh)
  },
)

test('a prompt is typed into the session of the dock alone, and never sent', async () => {
  const { screen, terminalWrite, state } = setup()
  await screen.dock.continueSession(saved('truvo'))
  expect(state()).toMatchObject({ selectedId: 'truvo', dock: { agentId: 'truvo', name: 'Truvo' } })
  await vi.advanceTimersByTimeAsync(3000)
  expect(terminalWrite).not.toHaveBeenCalled()

  screen.dock.sessionStarted('own-session')
  await vi.advanceTimersByTimeAsync(3000)
  const [id, text] = terminalWrite.mock.lastCall!
  expect(id).toBe('own-session')
  expect(text).toMatch(/truvo\.md in this Core for context, then pick up where we left off\.$/)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(terminalWrite).toHaveBeenCalledOnce()
})

test('a prompt waits for a session that is starting, and gets a new one when the last has ended', async () => {
  const { screen, terminalWrite, state } = setup()
  const { dock, navigation } = screen
  await dock.startSession(navigation.findAgent('truvo')!)
  dock.sessionStarted('first')
  // Its launch command isn't typed yet.
  await dock.continueSession(saved('truvo'))
  expect(terminalWrite).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(3000)
  expect(terminalWrite).toHaveBeenCalledExactlyOnceWith('first', expect.any(String))

  dock.sessionEnded('first')
  expect(state().dock).toMatchObject({ launch: 1, hasEnded: true })
  await dock.continueSession(saved('truvo'))
  expect(state().dock).toMatchObject({ launch: 2, hasEnded: false })
  dock.sessionStarted('second')
  await vi.advanceTimersByTimeAsync(3000)
  expect(terminalWrite).toHaveBeenLastCalledWith('second', expect.any(String))
})

test('a prompt waits as long as the program asks something else, or has only begun', async () => {
  const { screen, terminalWrite } = setup()
  await screen.dock.continueSession(saved('truvo'))
  let shown = '$ claude'
  const pane = { read: async () => shown, copy: () => Promise.reject(new Error('not asked for')) }
  onTestFinished(offerScreenCopies('slow', pane))
  screen.dock.sessionStarted('slow')
  await vi.advanceTimersByTimeAsync(5000)
  shown = 'Trust this folder?\n❯ No, exit\nenter to confirm'
  await vi.advanceTimersByTimeAsync(60_000)
  expect(terminalWrite).not.toHaveBeenCalled()
  shown = '──────\n❯ \n──────'
  await vi.advanceTimersByTimeAsync(1000)
  expect(terminalWrite).toHaveBeenCalledOnce()
})

test('an agent that only the registry knows is talked to in a terminal', async () => {
  const { screen, state } = setup()
  screen.chatWith(buildRegistryOnlyPersona({ id: 'gorran', name: '', mind: null }))
  await expect.poll(() => state().dock?.agentId).toBe('gorran')
})

test('a prompt that finds no session ends on the clipboard', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { screen } = setup()
  await screen.dock.continueSession(saved('truvo'))
  await vi.advanceTimersByTimeAsync(7000)
  expect(writeText).toHaveBeenCalledOnce()
  expect(screen.toaster.get().toasts.at(-1)?.text).toMatch(/copied to your clipboard/)
})

test.each([
  ['saved', 2, "Hadrel's transcript saved — briefing Oskin now."],
  [
    'never saved',
    Number.POSITIVE_INFINITY,
    /^Launched Oskin — Hadrel's transcript was still saving/,
  ],
])('a hand-off waits for a transcript that is %s', async (_case, polls, told) => {
  let asked = 0
  const transcript = { ...saved('hadrel'), id: 'session_0123abcd', file: 'new.md' }
  const { screen, state } = setup({
    listSessions: async () => {
      asked += 1
      const others = [saved('hadrel')]
      return { ok: true, sessions: asked >= polls ? [transcript, ...others] : others }
    },
  })
  const { navigation, dock } = screen
  await dock.startSession(navigation.findAgent('hadrel')!)
  dock.sessionStarted('0123abcd4567')
  const done = dock.handOff(navigation.findAgent('oskin')!)
  expect(state().dock).toBeNull()
  dock.openHandOff(false)
  expect(state().handOff).toMatchObject({ isOpen: true, isRunning: true })
  while (state().handOff.isRunning) await vi.advanceTimersByTimeAsync(100)
  await done
  expect(state().dock?.agentId).toBe('oskin')
  expect(state().handOff.isOpen).toBe(false)
  expect(screen.toaster.get().toasts.at(-1)?.text).toMatch(told)
})

test('an agent without a brain is explained in place of a session', async () => {
  const { screen, state } = setup({ agentChat: async () => NOT_PROVISIONED })
  await screen.dock.startSession(screen.navigation.findAgent('lumo')!)
  expect(state()).toMatchObject({
    dock: null,
    selectedId: 'lumo',
    visit: { chatIssue: { agentId: 'lumo', raw: NOT_PROVISIONED.error } },
  })
  expect(readCoreStatus().perAgent.get('lumo')?.chat).toBe('missing')
})

test.each([
  ['a full Core', [{ id: 'a' }, { id: 'b' }], true, 'Core linked — 2 agents in registry', 'a'],
  ['no brains', [{ id: 'oskin' }], false, 'Starter core — limited', 'oskin'],
  ['no registry', null, false, 'Registry unreadable', 'oskin'],
])('the probe of a Core with %s', async (_case, agents, hasBrains, label, asked) => {
  const agentChat = vi.fn(async () => (hasBrains ? { ok: true } : NOT_PROVISIONED))
  const { screen, state } = setup({
    agentChat: agentChat as never,
    getMind: (async () => (agents ? { ok: true, agents } : { ok: false, error: 'bad' })) as never,
  })
  expect(describeCoreLinkChip(state().probe).label).toBe('Checking Core…')
  await screen.probe.recheck()
  expect(describeCoreLinkChip(state().probe).label).toBe(label)
  expect(agentChat).toHaveBeenCalledWith(asked)
  // The next visit begins with it.
  expect(describeCoreLinkChip(readCoreStatus()).label).toBe(label)
})

test.each([
  [{ wescot: ['a', 'research-pack'] }, true, 'pack', 'Start with Wescot'],
  [{ wescot: ['a'] }, true, 'skill', 'Open Wescot'],
  [{ penfra: ['a'] }, true, 'skill', 'Open Penfra'],
  [{}, true, 'chat', 'Chat with Oskin'],
  [{}, false, 'none', 'Open Wescot'],
])('with the skills %j the tour begins with what is there', async (skills, ok, kind, cta) => {
  const bridge = {
    listAgentSkills: async (id: string) => {
      const ids = new Map<string, string[]>(Object.entries(skills)).get(id) ?? []
      return { ok: true, skills: ids.map((skillId) => ({ id: skillId })) }
    },
    agentChat: async () => ({ ok }),
  }
  expect(await findTourTarget(bridge as unknown as KelvoOS)).toMatchObject({ kind, cta })
})

test('the tour ends with its third step, in whichever order', () => {
  const { screen } = setup()
  screen.tour.report('personalize')
  expect(screen.toaster.get().toasts.at(-1)?.text).toBe('Step complete: Make it yours ✓')
  screen.tour.skip()
  screen.tour.report('install')
  screen.navigation.openProfile('oskin')
  expect(screen.toaster.get().toasts.at(-1)?.text).toBe('Onboarding complete — the Order is yours.')
  expect(storedTour.get().completedAt).toBeTruthy()
})
