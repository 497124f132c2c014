import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OnboardingState } from '../../../shared/application/state.ts'
import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { NotificationItem } from '../../../shared/notifications/types.ts'
import type { SetupActivityEvent, SetupNews } from '../../../shared/onboarding/setup.ts'
import { clampOnboardingStep } from './choices.ts'
import { findConnection } from './connection.ts'
import { createOnboardingWizard } from './wizard.ts'

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-03-02T10:00:00.700Z') }))
afterEach(() => void vi.useRealTimers())

const ROOT = '/business/shop'
const signedOut = { ok: true, installed: true, authenticated: false }

function start(step: number, members: Partial<KelvoOS> = {}, workspaceRoot = ROOT) {
  let tell = (_event: SetupActivityEvent) => {}
  const bridge = {
    logOnboardingEvent: async () => ({ ok: true }),
    setOnboardingState: async () => ({ ok: true }),
    listWorkspaces: async () => ({ workspaces: [{ id: 'shop', path: ROOT }] }),
    getWorkspaceNotifications: async () => ({
      ok: true,
      items: [],
      waiting: 0,
      total: 0,
      workspaces: 1,
      damagedFiles: [],
    }),
    onSetupActivity(listener: typeof tell) {
      tell = listener
      return () => {}
    },
    launchSetupStream: async () => ({ ok: true, runId: 'run-1' }),
    cancelSetupStream: vi.fn(async () => ({ ok: true })),
    getSetupPrompt: async () => ({ ok: true, prompt: 'Set it up' }),
    ...members,
  }
  const onDone = vi.fn()
  const stored = { version: 2, completed: false, step, answers: {}, workspaceRoot } as const
  const wizard = createOnboardingWizard({ bridge: bridge as unknown as KelvoOS, stored, onDone })
  const stop = wizard.start()
  return {
    wizard,
    bridge,
    onDone,
    stop,
    tell: (news: SetupNews) => tell({ id: 'run-1', ...news }),
    run: () => wizard.state.get().run,
    claude: () => wizard.state.get().claude,
  }
}

test.each([
  [7, 3],
  ['2.9', 2],
  ['abc', 0],
  [-1, 0],
  [undefined, 0],
])('a stored step of %j shows step %i', (stored, shown) => {
  expect(clampOnboardingStep(stored)).toBe(shown)
})

test.each([
  ['in the second of the start', '2026-03-02T10:00:00Z', 'shop', true],
  ['with a local offset', '2026-03-02T02:00:05-08:00', 'shop', true],
  ['of an earlier run', '2026-03-02T09:59:59Z', 'shop', false],
  ['of another workspace', '2026-03-02T10:00:05Z', 'site', false],
  ['with a time of its own kind', '2026-03-02 at noon', 'shop', false],
])('the line of a connected folder %s', (_case, ts, workspaceId, counts) => {
  const line = { type: 'workspace.connected', ts, workspaceId } as NotificationItem
  expect(findConnection([line], Date.now(), 'shop') !== undefined).toBe(counts)
})

test('answers that are no texts are asked for again', () => {
  const stored = { answers: { focus: 7, name: 'Ada' } } as unknown as OnboardingState
  const wizard = createOnboardingWizard({ bridge: {} as KelvoOS, stored, onDone() {} })
  expect(wizard.state.get().answers).toEqual({ name: 'Ada' })
})

test('a sign-in is looked for only once the last answer is there, and keeps its terminal', async () => {
  const answers: ((status: typeof signedOut) => void)[] = []
  const { wizard, claude } = start(2, {
    checkReadiness: async () => ({ ok: true, claudeOnPath: true }),
    claudeAuthStatus: () => new Promise((resolve) => answers.push(resolve)),
  })
  await vi.advanceTimersByTimeAsync(0)
  answers[0]!(signedOut)
  await vi.advanceTimersByTimeAsync(0)
  wizard.claude.signIn()
  await vi.advanceTimersByTimeAsync(20_000)
  wizard.claude.checkNow()
  expect(answers).toHaveLength(2)
  expect(claude()).toMatchObject({ isSigningIn: true, isChecking: true })

  answers[1]!(signedOut)
  await vi.advanceTimersByTimeAsync(2400)
  expect(answers).toHaveLength(2)
  expect(claude()).toMatchObject({ isSigningIn: true, isChecking: false })
  await vi.advanceTimersByTimeAsync(200)
  answers[2]!({ ...signedOut, authenticated: true })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(claude().kind).toBe('signed-in')
  expect(answers).toHaveLength(3)
})

test('a program that is installed meanwhile is found without a click', async () => {
  let claudeOnPath = false
  const { wizard, claude } = start(2, {
    checkReadiness: async () => ({ ok: true, claudeOnPath }),
    claudeAuthStatus: async () => signedOut,
  })
  await vi.advanceTimersByTimeAsync(0)
  wizard.claude.help('install')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(claude()).toMatchObject({ kind: 'missing', help: 'install' })
  claudeOnPath = true
  await vi.advanceTimersByTimeAsync(3000)
  expect(claude().kind).toBe('signed-out')
})

test.each([
  [
    'fails',
    { kind: 'done', exitCode: 1 },
    { kind: 'by-hand', prompt: 'Set it up', problem: 'Plan limit reached' },
  ],
  [
    'never started',
    { kind: 'error', error: 'EACCES' },
    { kind: 'by-hand', prompt: 'Set it up', problem: 'EACCES' },
  ],
  ['ends without its line', { kind: 'done', exitCode: 0 }, { kind: 'running', hasEnded: true }],
  ['is killed', { kind: 'done', exitCode: null }, { kind: 'running', hasEnded: true }],
] as const)('the watch goes on after a run that %s', async (_case, news, shown) => {
  const items: object[] = []
  const { tell, run } = start(3, {
    getWorkspaceNotifications: async () => ({
      ok: true,
      items: items as [],
      waiting: 0,
      total: 0,
      damagedFiles: [],
      workspaces: 1,
    }),
  })
  await vi.advanceTimersByTimeAsync(0)
  expect(run()).toEqual({ kind: 'running', hasEnded: false })
  tell({ kind: 'activity', item: { icon: 'error', text: '', detail: 'Plan limit reached' } })
  tell(news)
  await vi.advanceTimersByTimeAsync(0)
  expect(run()).toEqual(shown)

  items.push({
    type: 'workspace.connected',
    ts: '2026-03-02T10:00:09Z',
    workspaceId: 'shop',
  })
  await vi.advanceTimersByTimeAsync(2000)
  expect(run()).toMatchObject({ kind: 'connected', title: 'Workspace connected' })
})

test('a folder that vanished is said to be gone', async () => {
  const gone = { ok: false as const, error: 'Workspace root is not a directory' }
  const { run } = start(3, {
    launchSetupStream: async () => gone,
    getSetupPrompt: async () => ({ ...gone, prompt: '' }),
  })
  await vi.advanceTimersByTimeAsync(0)
  expect(run()).toEqual({ kind: 'folder-gone' })
})

test('whoever leaves while the run is launched leaves no run behind', async () => {
  let launched = (_answer: { ok: true; runId: string }) => {}
  const { wizard, bridge, onDone, stop } = start(3, {
    launchSetupStream: () => new Promise((resolve) => (launched = resolve)),
  })
  wizard.skipAll()
  await vi.advanceTimersByTimeAsync(0)
  expect(onDone).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ completed: true, workspaceRoot: ROOT }),
  )
  stop()
  launched({ ok: true, runId: 'late' })
  await vi.advanceTimersByTimeAsync(0)
  expect(bridge.cancelSetupStream).toHaveBeenCalledExactlyOnceWith('late')
})
