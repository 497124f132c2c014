import { expect, test } from 'vitest'
import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { writeHealthDigest } from './digest.ts'
import type { Filters } from './filters.ts'
import type { MonitorSnapshot } from './monitor-snapshot.ts'
import { collectCoreJobs, listRows, monitorTimes, runsToShow } from './monitor-view.ts'
import { buildDraftAutomationRows } from './rows.ts'
import { markSeen, newFailures, pruneAcks, toggleSeen } from './seen-failures.ts'

const at = (time: string) => new Date(`2026-01-02T${time}`).getTime()
const run = (time: string, label: string, rc = 0) => ({
  ts: new Date(at(time)).toISOString(),
  tMs: at(time),
  label,
  rc,
})

function job(name: string, change: Partial<ScheduleItem> = {}): ScheduleItem {
  const schedule = change.schedule ?? '7:00 daily'
  const times = { schedule, ...classifySchedule(schedule), nextFireMs: at('23:00') }
  return { name, agent: '', purpose: '', lastRun: null, ...times, ...change }
}

const DRAFT = { id: 'idea', name: 'An idea', agent: 'lumo', schedule: '', purpose: '' }
const DRAFTS = buildDraftAutomationRows([DRAFT as WorkspaceAutomation])

function collect(items: ScheduleItem[]) {
  const snapshot = { issues: [], schedule: { items, events: [] } }
  return collectCoreJobs(snapshot as unknown as MonitorSnapshot)
}

const FILTERS: Filters = {
  query: '',
  agentFilter: null,
  scope: 'active',
  sort: 'next',
  pins: [],
  acks: {},
  newOnly: false,
  lateOnly: false,
}

test('a job becomes late by the clock alone, and only when its runs are known for certain', () => {
  const core = collect([
    job('Brief', { lastRun: run('05:00', 'brief') }),
    job('Brief again', { lastRun: { ...run('05:00', 'brief'), isGuess: true } }),
    job('Never ran'),
    job('Digest', { schedule: '0 6 * * *', lastRun: run('06:05', 'digest') }),
    job('Failed', { lastRun: run('05:00', 'failed', 2) }),
  ])
  const lateAt = (time: string) => monitorTimes(core, at(time)).lateRows.map(({ name }) => name)
  expect(lateAt('07:15')).toEqual([])
  expect(lateAt('07:16')).toEqual(['Brief'])
  expect([...monitorTimes(core, at('07:10')).lateEntries.values()]).toEqual([
    { dueMs: at('07:00'), hasRunSince: false, late: false },
    { dueMs: at('06:00'), hasRunSince: true, late: false },
  ])
})

test.each([
  ['*/5 * * * *', '07:01', '07:20', '07:05'],
  ['0 * * * *', '07:01', '08:15', '08:00'],
  ['every 20 min', '07:01', '07:36', '07:21'],
  ['every 90 min', '07:01', '08:46', '08:31'],
  ['every 120 min', '07:01', '09:16', '09:01'],
])(
  'a dead job due at "%s" stays late, since the first run it missed',
  (schedule, last, grace, due) => {
    const core = collect([job('Probe', { schedule, lastRun: run(last, 'probe') })])
    const entryAt = (time: number) => [...monitorTimes(core, time).lateEntries.values()][0]
    expect(entryAt(at(due) - 60_000)).toMatchObject({ hasRunSince: true })
    expect(entryAt(at(grace))).toMatchObject({ late: false })
    for (let time = at(grace) + 60_000; time < at('23:59'); time += 7 * 60_000) {
      expect(entryAt(time)).toEqual({ dueMs: at(due), hasRunSince: false, late: true })
    }
  },
)

test('what comes next is what runs within the hour', () => {
  const jobs = ['08:01', '07:30', '07:00', '07:59', '07:20', '07:40']
  const core = collect(jobs.map((time) => job(time, { nextFireMs: at(time) })))
  const names = monitorTimes(core, at('07:00')).nextUp.map(({ name }) => name)
  expect(names).toEqual(['07:20', '07:30', '07:40'])
})

test('the list keeps its order, its scopes and what they hide', () => {
  const failed = run('05:00', 'x', 2)
  const core = collect([
    job('Later', { nextFireMs: at('09:00') }),
    job('Sooner', { nextFireMs: at('08:00') }),
    job('By hand', { kind: 'manual', nextFireMs: null }),
    job('Broken idea', { lastRun: failed }),
  ])
  const times = monitorTimes(core, at('07:00'))
  const list = (change: Partial<Filters>) => {
    const { visibleRows, hidden } = listRows([...core.rows, ...DRAFTS], times, {
      ...FILTERS,
      ...change,
    })
    return [visibleRows.map(({ name }) => name), hidden]
  }
  expect(list({})).toEqual([
    ['Sooner', 'Later', 'An idea'],
    ['1 manual', '1 failed', '1 draft'],
  ])
  expect(list({ pins: ['draft:idea'] })[0]).toEqual(['An idea', 'Sooner', 'Later'])
  expect(list({ query: ' IDEA ' })).toEqual([['An idea'], ['1 failed', '1 draft']])
  expect(list({ scope: 'all', sort: 'last' })[0]![0]).toBe('Broken idea')
  expect(list({ scope: 'all', agentFilter: 'lumo' })).toEqual([['An idea'], []])
  const [broken] = core.rows.filter(({ status }) => status === 'failed')
  const acks = markSeen({}, [broken!], at('07:00'))
  expect(list({ scope: 'failed', newOnly: true, acks })[0]).toEqual([])
})

test('a failure that was seen is new again when it recurs, and marks outlive an empty start', () => {
  const row = (time: string) => {
    return collect([job('Sync', { lastRun: run(time, 'x', 2) })]).rows[0]!
  }
  const acks = toggleSeen({}, row('05:00'), at('06:00'))
  expect(newFailures([row('05:00')], acks)).toEqual([])
  expect(newFailures([row('06:00')], acks)).toHaveLength(1)
  expect(toggleSeen(acks, row('05:00'), at('07:00'))).toEqual({})

  expect(pruneAcks(acks, [])).toBe(acks)
  expect(pruneAcks(acks, [row('05:00')])).toBe(acks)
  expect(pruneAcks(acks, [{ id: 'cron:other:system' }])).toEqual({})
})

test('the digest names what wants attention', () => {
  const now = at('07:30')
  const core = collect([
    job('Sync', { lastRun: run('04:30', 'sync', 2) }),
    job('Brief', { lastRun: run('05:00', 'brief') }),
    job('Soon', { nextFireMs: at('08:00') }),
  ])
  const acks = markSeen({}, [core.rows[0]!], now)
  const [, ...lines] = writeHealthDigest(
    [...core.rows, ...DRAFTS],
    monitorTimes(core, now),
    acks,
    now,
  ).split('\n')
  expect(lines).toEqual([
    '4 rows: 2 active · 0 manual · 1 failed (0 new) · 0 unparsed · 1 drafts · 1 late',
    'Failed:',
    '  - Sync (exit 2, 3h ago) [seen]',
    'Late:',
    expect.stringMatching(/^ {2}- Brief \(expected .*7:00.*\)$/),
    'Next hour:',
    expect.stringMatching(/^ {2}- Soon at .*8:00/),
  ])
})

test('the failure that a row shows is among its runs, also behind newer ones that went well', () => {
  const hours = ['06:00', '05:00', '04:00', '03:00', '02:00', '01:00']
  const runs = hours.map((time) => ({ ...run(time, 'backup'), jobs: ['Backup'] }))
  const lastRun = run('00:00', 'backup', 1)
  expect(runsToShow({ lastRun }, runs)).toEqual([...runs.slice(0, 5), lastRun])
  expect(runsToShow({ lastRun: run('06:00', 'backup') }, runs)).toEqual(runs.slice(0, 5))
})
