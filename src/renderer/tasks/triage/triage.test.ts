import { expect, it } from 'vitest'
import type { SnapshotRecord } from '../../../shared/operations/types.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { snoozeEnd, sortSuggestions, taskOfSuggestion, triageSuggestions } from './suggestions.ts'
import { capTriageStates, pruneTriageSuggestionStates } from './triage-states.ts'

const NOW = Date.parse('2026-03-01T12:00:00Z')
const daysAgo = (days: number) => new Date(NOW - days * 86_400_000).toISOString()

it('drops decisions that are of no use any more, and damaged ones', () => {
  const stored = {
    dismissedLongAgo: { state: 'dismissed', at: daysAgo(31) },
    acceptedLongAgo: { state: 'accepted', at: daysAgo(31), taskId: 't', other: 1 },
    snoozeLongOver: { state: 'snoozed', at: daysAgo(40), snoozeUntil: daysAgo(31) },
    snoozeOver: { state: 'snoozed', at: daysAgo(40), snoozeUntil: daysAgo(29) },
    undecided: { state: 'maybe', at: daysAgo(1) },
    undated: { state: 'dismissed', at: 5 },
  }
  expect(pruneTriageSuggestionStates(stored, NOW)).toEqual({
    snoozeOver: stored.snoozeOver,
    acceptedLongAgo: { state: 'accepted', at: daysAgo(31), taskId: 't' },
    undated: { state: 'dismissed', at: daysAgo(0) },
  })

  const many = Object.fromEntries(
    Array.from({ length: 201 }, (_, at) => [`${at} s`, { state: 'accepted', at: daysAgo(at) }]),
  ) as Parameters<typeof capTriageStates>[0]
  const capped = capTriageStates(many)
  expect([Object.keys(capped).length, '200 s' in capped]).toEqual([200, false])
  expect(capTriageStates(capped)).toBe(capped)
})

it('makes candidates of issues and stale signals, until they are decided', () => {
  const issue = (severity: string, at: number) => ({
    automation: `job ${at}`,
    code: 'c',
    severity,
    message: 'm',
  })
  const snapshot = {
    ops: { issues: Array.from({ length: 14 }, (_, at) => issue(at ? 'odd' : 'critical', at)) },
    kelvo: {
      freshness: [
        { label: 'Brief', stale: true, ageH: 30.25 },
        { label: 'Fresh', stale: false, ageH: 1 },
      ],
    },
  } as unknown as SnapshotRecord
  const suggestions = triageSuggestions(snapshot, '2026-03-01')
  expect(suggestions).toHaveLength(15)
  expect(suggestions[1]?.detail).toBe('Brief is stale (30.3h old).')
  expect(taskOfSuggestion(suggestions[0]!)).toMatchObject({
    priority: 'high',
    due: '2026-03-01',
    assigneeName: 'Oskin',
    tags: ['issue', 'critical'],
  })

  const { visible, hidden } = sortSuggestions(
    suggestions,
    {
      'issue:job 0:c': { state: 'accepted', at: daysAgo(90) },
      'issue:job 1:c': { state: 'dismissed', at: daysAgo(29) },
      'issue:job 2:c': { state: 'dismissed', at: daysAgo(31) },
      'issue:job 3:c': { state: 'snoozed', at: daysAgo(1), snoozeUntil: daysAgo(-1) },
      'issue:job 4:c': { state: 'snoozed', at: daysAgo(1), snoozeUntil: daysAgo(0.1) },
    },
    // A colleague has made tasks of some.
    [
      { title: 'Triage: job 5', source: 'suggestion', status: 'open' },
      { title: 'Triage: job 6', source: 'suggestion', status: 'done', updated_at: daysAgo(0.5) },
      { title: 'Triage: job 7', source: 'suggestion', status: 'done', updated_at: daysAgo(2) },
      { title: 'Triage: job 8', source: 'app', status: 'open' },
    ].map((task) => ({ ...task, notes: 'm', tags: ['issue', 'info'] })) as TaskRecord[],
    NOW,
  )
  expect(hidden.map(({ suggestion }) => suggestion.title)).toEqual([
    'Triage: job 1',
    'Triage: job 3',
  ])
  expect(visible.map(({ title }) => title)).toEqual([
    'Refresh: Brief',
    ...[2, 4, 7, 8, 9, 10, 11, 12, 13].map((at) => `Triage: job ${at}`),
  ])
})

it('makes one candidate of all files that a job lacks', () => {
  const issues = ['a', 'b'].map((message) => ({ automation: 'Sync', code: 'missing', message }))
  const snapshot = { ops: { issues }, kelvo: { freshness: [] } } as unknown as SnapshotRecord
  expect(triageSuggestions(snapshot, '2026-03-01').map(({ detail }) => detail)).toEqual(['a · b'])
})

it('a task that anybody made of one problem of a job hides no other', () => {
  const problems = [
    ['critical', 'Last run exited 2.'],
    ['critical', 'Referenced source file does not exist: scripts/a.sh'],
    ['warning', 'Referenced source file does not exist: clients/acme/brief.md'],
    ['warning', 'Schedule did not parse to a next-fire time.'],
  ] as const
  const issues = problems.map(([severity, message], code) => ({
    automation: 'Sync',
    code,
    severity,
    message,
  }))
  const snapshot = { ops: { issues }, kelvo: { freshness: [] } } as unknown as SnapshotRecord
  const suggestions = triageSuggestions(snapshot, '2026-03-01')
  const shownBeside = (severity: string, notes: string) => {
    const tags = ['issue', severity]
    const task = { title: 'Triage: Sync', source: 'suggestion', status: 'open', notes, tags }
    const { visible } = sortSuggestions(suggestions, {}, [task as TaskRecord], NOW)
    return visible.map(({ detail }) => problems.findIndex(([, message]) => message === detail))
  }
  const missing = 'Referenced source file does not exist:'
  expect(shownBeside('critical', 'Last run exited 1.\nMara looks into it')).toEqual([1, 2, 3])
  expect(shownBeside('critical', `${missing} scripts/b.sh`)).toEqual([0, 2, 3])
  expect(shownBeside('warning', `${missing} clients/acme/plan.md`)).toEqual([0, 1, 3])
  expect(shownBeside('critical', 'Something else')).toEqual([0, 1, 2, 3])
})

it('snoozes until seven in the morning, from a Monday to the next one', () => {
  const end = (...given: Parameters<typeof snoozeEnd>) => new Date(snoozeEnd(...given).until)
  const monday = Date.parse('2026-01-05T12:00')
  expect(end('monday', '2026-01-05', monday)).toEqual(new Date('2026-01-12T07:00'))
  expect(end(3, '2026-01-05', monday)).toEqual(new Date('2026-01-08T07:00'))
  // Here it is Monday morning, by the Pacific day still Sunday.
  const morning = Date.parse('2026-01-05T08:00')
  expect(end(1, '2026-01-04', morning)).toEqual(new Date('2026-01-06T07:00'))
  expect(end('monday', '2026-01-04', morning)).toEqual(new Date('2026-01-12T07:00'))
  expect(snoozeEnd(1, 'soon', NOW).until).toBe(daysAgo(-1))
})
