/*
 * Checks the state that the team page is built from, mostly through `buildTeamState`, with a fixed
 * time and invented sources. `state` fills in empty sources that answered well, so a test names
 * just the ones it is about. The last two tests go further back: one reads a damaged folder from
 * disk and feeds it into the state, the other checks that gatherings at the same time share one
 * reading of the signals.
 */
import { expect, it, vi } from 'vitest'
import { readTaskRecord } from '../../shared/tasks/contract.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { DEFAULT_MEMBERS } from '../tasks/local-state.ts'
import { readTeamFiles } from './core-readings.ts'
import { createStateGatherer } from './gather-state.ts'
import { NO_SIGNALS, type TeamStateInput } from './team-sources.ts'
import { buildTeamState } from './team-state.ts'

/** Half past ten at night on the fifth in Los Angeles. */
const NOW = new Date('2026-03-06T06:30:00Z')
/**
 * Half an hour before `NOW`, so a task counts as fresh unless a test gives it another date.
 */
const JUST_NOW = '2026-03-06T06:00:00Z'

/**
 * Goes through the reader of the task contract, so odd values such as an `updated_at` of 7 reach
 * the state the way they would from a store.
 */
const task = (id: string, fields: object = {}) =>
  readTaskRecord({ id, title: id, updated_at: JUST_NOW, ...fields })

function state(sources: Partial<TeamStateInput> = {}) {
  const nothing: TeamStateInput = {
    members: { rows: [], backend: 'supabase', error: null },
    tasks: { rows: [], backend: 'supabase', error: null },
    agents: { rows: [], error: null },
    boardroom: { postCount: 0, debateCount: 0, posts: [], error: null },
    sessions: [],
    ...NO_SIGNALS,
  }
  return buildTeamState({ ...nothing, ...sources }, 'Ines', NOW)
}
const withTasks = (...rows: ReturnType<typeof task>[]) =>
  state({ tasks: { rows, backend: 'supabase', error: null } })

const THREE_DAYS_AGO = { updated_at: '2026-03-03T06:00:00Z' }

// Today is 5 March in Los Angeles, though it is the sixth in UTC. Hence a due date of the fourth
// is missed, and 06:30 UTC on the sixth, which is 22:30 on the fifth there, is today. Where two
// things are wrong with a task, it still gets one lane and one alert.
it.each([
  ['blocked and late', { status: 'blocked', due: '2026-03-01' }, 'blocked', 'task-blocked-t'],
  ['due today, forgotten', { due: '2026-03-05', ...THREE_DAYS_AGO }, 'today', 'task-stale-t'],
  ['late, forgotten', { due: '2026-03-04', ...THREE_DAYS_AGO }, 'missed', 'task-missed-t'],
  ['due at a time of tomorrow here', { due: '2026-03-06T06:30:00Z' }, 'today', undefined],
  ['due on no day', { due: 'soon' }, 'unscheduled', undefined],
  ['that nobody dated', { updated_at: 7 }, 'unscheduled', undefined],
])('a task %s', (_what, fields, lane, alertId) => {
  // The finished task beside it must neither be counted nor raise an alert.
  const { laneCounts, alerts } = withTasks(task('t', fields), task('closed', { status: 'done' }))
  expect({ ...laneCounts }).toMatchObject({ [lane]: 1 })
  expect(alerts.map(({ id }) => id)).toEqual(alertId ? [alertId] : [])
})

it('has a row for everybody who could or does have a task', () => {
  const agent = { id: 'oskin', name: 'Oskin', role: 'COO', status: 'active' }
  const { owners, summary } = state({
    agents: { rows: [agent, { id: '', name: '' }, { id: '', name: 'Nib' }], error: null },
    members: {
      rows: [
        ...DEFAULT_MEMBERS.slice(0, 1),
        { id: 'm1', name: 'Sam', role: null, email: 'sam@home.example', user_id: null },
        { id: 'm2', name: 'Sam', role: null, email: null, user_id: null },
      ],
      backend: 'local',
      error: 'out of reach',
    },
    tasks: {
      rows: [
        task('a', { assignee_id: 'm2', assignee_name: 'Sam' }),
        task('b', { assignee_id: 'gone', assignee_name: 'Ada' }),
        task('c', { assignee_name: 'Oskin' }),
        task('d', { assignee_name: 'Oskin' }),
        task('e'),
      ],
      backend: 'supabase',
      error: null,
    },
  })
  // Rows with equally many tasks are sorted by label: Ada, Sam, Unassigned. The two members called
  // Sam stay apart by their ids, a task that names its assignee without an id gets a row of its
  // own, and an assignee who is no longer a member still has one.
  expect(owners.map(({ id, kind, taskCounts }) => [id, kind, taskCounts.total])).toEqual([
    ['name:Oskin', 'agent', 2],
    ['gone', 'human', 1],
    ['m2', 'human', 1],
    ['unassigned', 'queue', 1],
    ['Nib', 'agent', 0],
    ['oskin', 'agent', 0],
    ['agent:oskin', 'human', 0],
    ['m1', 'human', 0],
  ])
  // Three members, but two humans: the default member's id starts with `agent:`. Nib has no status
  // and so isn't an active agent.
  expect(summary).toMatchObject({ activeAgents: 1, humans: 2, openTasks: 5 })
  expect(withTasks(task('a', { assignee_name: 'Oskin' })).owners).toHaveLength(1)
})

it('tells every alert, the worst first, and each once', () => {
  // The late tasks are passed in last and must come out first. With 17 blocked ones that makes 20
  // alerts, so a cap on the list would show here.
  const late = ['x', 'y', 'z'].map((id) => task(id, { due: '2026-03-01' }))
  const blocked = Array.from({ length: 17 }, (_, n) => task(`b${n}`, { status: 'blocked' }))
  const { alerts, summary } = withTasks(...blocked, ...late)
  expect([alerts.length, summary.alerts]).toEqual([20, 20])
  expect(alerts.slice(0, 4).map(({ taskId }) => taskId)).toEqual(['x', 'y', 'z', 'b0'])

  // Two stale signals with one label make one alert. The first is kept, and as it has no note it
  // gets the standard text.
  const stale = [{ label: 'feed' }, { label: 'feed', note: 'again' }]
  const decisions = { queued: 1, items: [] }
  expect(state({ stale, decisions }).alerts).toMatchObject([
    { title: 'feed', body: 'Signal is stale.', owner: 'Oskin' },
    { title: '1 queued decision', owner: 'Ines', severity: 'info' },
  ])
})

it('shows the next problem of a job once a task was made of the first', () => {
  // Both problems belong to one job, and a job shows one at a time. A task made from the alert
  // carries the message in its notes, which hides that problem and lets the next one through.
  const issues = ['Last run exited 2.', 'No related log found.'].map((message) => ({
    automation: 'Sync',
    severity: 'critical',
    message,
  })) as TeamStateInput['issues']
  const shown = (...rows: ReturnType<typeof task>[]) =>
    state({ issues, tasks: { rows, backend: 'supabase', error: null } }).alerts.map(
      ({ body }) => body,
    )
  const made = { title: 'Triage: Sync', source: 'suggestion', tags: ['team-alert', 'critical'] }
  expect(shown()).toEqual(['Last run exited 2.'])
  expect(shown(task('t', { ...made, notes: 'Last run exited 2.' }))).toEqual([
    'No related log found.',
  ])
})

it('reads what it can of a damaged Core, and says when there is none', () => {
  // The list of agents is cut off and fails as a whole, while the feed is read line by line: the
  // number and the torn line are skipped, and a title that isn't text becomes empty. A session
  // without front matter goes by its file name.
  const post = { agent: 'lumo', title: ['x'], body: 'b'.repeat(1_000_000) }
  const core = temporaryFolder({
    'agents/registry.json': '{"agents": [7, {"name": "Nib", "status": 1}, {}',
    'orrelin-mind/runtime/boardroom/feed.jsonl': `7\n${JSON.stringify(post)}\n{"agent`,
    'orrelin-mind/runtime/sessions/a.md': '---\ntitle: Chat\nstarted: 2026-03-01\n---\nHi',
    'orrelin-mind/runtime/sessions/b.md': 'no front matter',
    'state/boardroom-relay/empty.md': '',
  })
  const files = readTeamFiles(core)
  expect(files).toMatchObject({
    agents: { rows: [], error: expect.stringContaining('JSON') },
    boardroom: {
      ...{ postCount: 1, debateCount: 1, error: null },
      posts: [{ agent: 'lumo', title: '' }],
    },
    sessions: [{ title: 'Chat' }, { title: 'b.md' }],
  })
  // The unreadable agents mark only themselves; the post from the same folder still raises its
  // alert.
  const { status, errors, alerts } = state(files)
  expect(status).toMatchObject({ agents: 'unavailable', boardroom: 'ok' })
  expect(errors.agents).toBe(files.agents.error)
  expect(alerts).toMatchObject([{ owner: 'lumo', title: 'New boardroom post' }])

  const away = readTeamFiles(`${core}-away`)
  expect(away.boardroom).toMatchObject({
    postCount: 0,
    error: expect.stringContaining("The Core isn't there"),
  })
})

it('reads the signals of the Core once for a run of changes', async () => {
  const readFiles = () => Promise.reject(new Error('no Core'))
  const readSignals = vi.fn(async () => NO_SIGNALS)
  const store = { listTeam: () => [], listTasks: () => [] }
  const stores = { shared: store, local: store } as never
  const gather = createStateGatherer(stores, { readFiles, readSignals })
  // Three calls at once share one reading, and none of them fails although the files can't be
  // read. The sharing ends with the run: the later call reads the signals again.
  await Promise.all([gather(), gather(), gather()])
  expect(readSignals).toHaveBeenCalledTimes(1)
  await Promise.all([gather()])
  expect(readSignals).toHaveBeenCalledTimes(2)
})
