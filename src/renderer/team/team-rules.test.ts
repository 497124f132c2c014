// @vitest-environment happy-dom
import { beforeEach, expect, it, test, vi } from 'vitest'
import { readTaskRecord } from '../../shared/tasks/contract.ts'
import { countLanes } from '../../shared/team/lanes.ts'
import type { TeamAlert, TeamOwnerCard } from '../../shared/team/types.ts'
import { quoteForShell } from '../../shared/terminals/typed-text.ts'
import { pageState } from '../page-state.ts'
import { forgetAll } from '../test-page-state.ts'
import { splitText } from '../widgets/LongText.tsx'
import { type AlertWork, TeamPageAlertActions } from './alerts/alert-actions.ts'
import { createAlertDesk } from './alerts/alert-desk.ts'
import { sanitizeChatBrief } from './chat/brief.ts'
import { openTasks } from './drawer/use-drawer-tasks.ts'
import { mergeTeamOwners, storedAssigneeId } from './owners/merge-owners.ts'
import {
  snoozedUntil,
  storedReviewed,
  storedSnoozes,
  teamCapacity,
  teamMarks,
} from './screen/team-marks.ts'
import { createTeamScreen } from './screen/team-screen.ts'
import { isSessionUnreviewed } from './sessions/transcripts.ts'

beforeEach(forgetAll)

const row = (id: string, label: string, kind: TeamOwnerCard['kind'], total = 0): TeamOwnerCard => ({
  ...{ id, label, kind, role: '', status: '', color: '', email: null },
  taskCounts: { ...countLanes([]), today: total, total },
  activeTaskTitles: [],
  latestActivity: null,
})

test('one person has one card, and its drawer the tasks that the card has counted', () => {
  const owners = mergeTeamOwners([
    row('m1', 'Ada', 'human', 1),
    row('name:OSKIN', 'OSKIN', 'agent', 1),
    row('name:ada', 'ada', 'agent', 1),
    row('name:Bo', 'Bo', 'agent', 2),
    row('unassigned', 'Unassigned', 'queue', 1),
    row('m2', 'oskin', 'human', 1),
    row('oskin', 'Oskin', 'agent'),
    row('agent:oskin', 'Oskin', 'human', 1),
    row('m3', 'Cleo', 'human'),
  ])
  const shown = owners.map(({ id, kind, taskCounts, aliasIds }) => [
    id,
    kind,
    taskCounts.total,
    aliasIds,
  ])
  expect(shown).toEqual([
    ['m1', 'human', 2, ['m1', 'name:ada']],
    ['name:Bo', 'human', 2, ['name:Bo']],
    ['oskin', 'agent', 2, ['name:OSKIN', 'oskin', 'agent:oskin']],
    ['m2', 'human', 1, ['m2']],
    ['unassigned', 'queue', 1, ['unassigned']],
    ['m3', 'human', 0, ['m3']],
  ])
  expect(owners.map(storedAssigneeId)).toEqual([
    undefined,
    undefined,
    undefined,
    'm2',
    undefined,
    'm3',
  ])

  const tasks = [
    { title: 'undated', assignee_name: 'OSKIN' },
    { title: 'other', assignee_id: 'm2', assignee_name: 'oskin' },
    { title: 'late', assignee_id: 'agent:oskin', due: '2030-01-01' },
    { title: 'stuck', assignee_id: 'oskin', due: '2030-01-01', status: 'blocked' },
    { title: 'closed', assignee_id: 'oskin', status: 'done' },
  ].map(readTaskRecord)
  const listed = openTasks(tasks, owners[2]!.aliasIds, '2030-01-02')
  expect(listed.map(({ task, lane }) => [task.title, lane])).toEqual([
    ['late', 'missed'],
    ['stuck', 'blocked'],
    ['undated', 'unscheduled'],
  ])
})

const missed: TeamAlert = {
  id: 'task-missed-t',
  ...{ severity: 'critical', source: 'tasks', owner: 'Ada', title: 'Pay', body: '' },
  primaryAction: '',
  taskId: 't',
  taskUpdatedAt: 'old',
}

function desk() {
  const taskUpdate = vi.fn(async (_tenant, _id, _patch, { ifUpdatedAt }) =>
    ifUpdatedAt === 'new' ? { ok: true } : { ok: false, conflict: true, error: 'moved' },
  )
  const taskGet = vi.fn(async () => ({ ok: true, task: { updated_at: 'new' } }))
  const bridge = { taskUpdate, taskGet } as never
  const announce = vi.fn()
  const parts = { bridge, announce, refresh: vi.fn(), alertConverted: vi.fn() }
  return { taskUpdate, taskGet, announce, ...createAlertDesk(parts) }
}

it('settles an alert whose task has changed since, and tells why one stays', async () => {
  const { run, state, announce, taskGet, alertsChanged } = desk()
  const [today] = TeamPageAlertActions(missed, false) as [AlertWork]
  await run(missed, today)
  expect(announce).toHaveBeenCalledWith('Rescheduled to today: Pay')
  expect(state.get().progress[missed.id]).toEqual({ isLeaving: true })
  alertsChanged([])
  expect(state.get().progress).toEqual({})

  const done = { updated_at: 'newer', status: 'done', title: 'Pay' }
  taskGet.mockResolvedValueOnce({ ok: true, task: done })
  await run(missed, today)
  expect(announce).toHaveBeenLastCalledWith('Somebody was faster: “Pay” is done.')
  expect(state.get().progress[missed.id]).toEqual({ isLeaving: true })
  alertsChanged([])

  taskGet.mockResolvedValueOnce({ ok: false } as never)
  await run(missed, today)
  expect(state.get().progress[missed.id]).toEqual({
    failure: { message: 'moved', action: 'today' },
  })
  const { taskUpdatedAt, ...unversioned } = missed
  await run(unversioned, TeamPageAlertActions(unversioned, false)[0] as AlertWork)
  expect(state.get().progress[missed.id]?.failure?.message).toMatch(/^Task revision unavailable/)
})

test('what is stored may be nonsense, and never grows without end', () => {
  pageState.write('orrelin.team.alerts.acked', '[7, {"id": "x", "until": "soon"}, {"id": 1}]')
  pageState.write('orrelin.team.hints', '{"a"')
  pageState.write('orrelin.team.sessions.reviewed', '{"baseline": 7, "files": [1, "a.md"]}')
  pageState.write('orrelin.team.capacity', '"99"')
  teamMarks.addTeamHint('keys-seen')
  expect(storedSnoozes.get()).toEqual([])
  expect(storedReviewed.get().files).toEqual(['a.md'])
  expect(teamCapacity()).toBe(30)

  for (let count = 0; count < 70; count += 1) teamMarks.snooze(`alert ${count % 65}`)
  const snoozes = storedSnoozes.get()
  expect([snoozes.length, snoozes.at(-1)?.id]).toEqual([64, 'alert 4'])
  const until = snoozedUntil(snoozes, 'alert 4', Date.now())!
  expect(snoozedUntil(snoozes, 'alert 4', until)).toBeNull()
})

test('a transcript is new when it began after the first visit, until it was opened', () => {
  teamMarks.begin()
  const session = (file: string, started: string) => ({ file, started }) as never
  const isNew = (file: string, started: string) =>
    isSessionUnreviewed(session(file, started), storedReviewed.get())
  expect([isNew('a', '2999-01-01'), isNew('b', '2020-01-01'), isNew('c', '')]).toEqual([
    true,
    false,
    false,
  ])
  teamMarks.markReviewed(['a'])
  expect(isNew('a', '2999-01-01')).toBe(false)
  teamMarks.keepReviewed(new Set(['b']))
  expect(storedReviewed.get().files).toEqual([])
})

test.each([
  ['/bin/zsh', "It's \\", "'It'\\''s \\'"],
  ['/usr/bin/fish', "It's \\", "'It\\'s \\\\'"],
  ['C:\\Windows\\powershell.exe', 'x', null],
  ['/bin/tcsh', 'x', null],
])('for %s, %j is typed as %s', (shell, word, quoted) => {
  expect(quoteForShell(shell, word)).toBe(quoted)
})

it('never types a brief that a shell could run, and asks no Core that has no agents', async () => {
  const answer = { ok: true, cwd: '/core/agents/ada', command: 'claude', name: 'Ada' }
  const agentChat = vi.fn(async () => ({ ...answer, shell: '/bin/zsh' }))
  const parts = { onNavigate() {}, refresh: vi.fn(), refreshSessions() {} }
  const { chat, state, toaster } = createTeamScreen({ ...parts, bridge: { agentChat } as never })
  const persona = { id: 'ada', name: 'Ada' } as never
  await chat.open(persona, "It's\n$(late)")
  expect(state.get().chat?.command).toBe("claude 'It'\\''s; $(late)'")

  agentChat.mockResolvedValueOnce({ ...answer, shell: 'powershell.exe' })
  state.set({ chat: null })
  await chat.open(persona, "It's late")
  expect(state.get().chat).toMatchObject({ command: 'claude', brief: '' })
  expect(toaster.get().toasts[0]?.text).toContain('without the brief')

  agentChat.mockClear()
  state.set({ needsCore: true })
  await chat.open(persona)
  expect(state.get().callout?.mode).toBe('preflight')
  expect(agentChat).not.toHaveBeenCalled()
})

test('a brief becomes one line', () => {
  expect(sanitizeChatBrief(' a\tb \r\n\n \x1b[31mc\u0085d\r')).toBe('a b; [31mc d')
  expect(sanitizeChatBrief('\n \n')).toBe('')
})

test.each([
  ['', []],
  ['short\ntext', [10]],
  ['x'.repeat(25_000), [10_000, 10_000, 5000]],
  [`${'x'.repeat(99)}\n`.repeat(250), [9999, 9999, 5000]],
])('long text comes in parts that lose nothing (%#)', (text, lengths) => {
  const parts = splitText(text)
  expect(parts.map((part) => part.length)).toEqual(lengths)
  expect(parts.join('').replaceAll('\n', '')).toBe(text.replaceAll('\n', ''))
})
