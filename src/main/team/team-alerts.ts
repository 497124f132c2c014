import { counted } from '../../shared/counted.ts'
import { taskDueDateKey } from '../../shared/tasks/pacific-dates.ts'
import { findSuggestedTask, triageTitle } from '../../shared/tasks/suggested.ts'
import type { TeamAlert } from '../../shared/team/types.ts'
import { type LanedTask, lastMove } from './team-owners.ts'
import type { TeamStateInput } from './team-sources.ts'

const STALE_AFTER_MS = 48 * 3_600_000

/** The agent of operations answers for what runs by itself. */
const SYSTEM_OWNER = 'Oskin'

type Severity = TeamAlert['severity']

/** What needs a person now, the most severe first. */
export function teamAlerts(
  sources: TeamStateInput,
  work: readonly LanedTask[],
  operatorName: string,
  now: number,
): TeamAlert[] {
  const others = uniqueAlerts(otherAlerts(sources, operatorName))
  const late = work.filter(({ lane }) => lane === 'missed')
  const stuck = work.filter((each) => taskIsStale(each, now))
  const of = (severity: Severity) => others.filter((alert) => alert.severity === severity)
  return [
    ...late.map(taskAlert),
    ...of('critical'),
    ...stuck.map(taskAlert),
    ...of('warning'),
    ...of('info'),
  ]
}

function taskIsStale({ task, lane }: LanedTask, now: number): boolean {
  if (lane === 'missed' || lane === 'blocked') return lane === 'blocked'
  const moved = lastMove(task)
  return moved !== null && now - Date.parse(moved) > STALE_AFTER_MS
}

/** One alert for each task: what is blocked isn't told to be late or forgotten as well. */
function taskAlert({ task, lane }: LanedTask): TeamAlert {
  const { id, title, assignee_name, updated_at } = task
  const alert = (kind: string, severity: Severity, body: string, primaryAction: string) => ({
    id: `task-${kind}-${id}`,
    severity,
    source: 'tasks' as const,
    owner: assignee_name || 'Unassigned',
    title,
    body,
    primaryAction,
    taskId: id,
    taskUpdatedAt: updated_at,
  })
  if (lane === 'missed') {
    const body = `Missed due date ${taskDueDateKey(task.due)}.`
    return alert('missed', 'critical', body, 'Open task')
  }
  return lane === 'blocked'
    ? alert(
        'blocked',
        'warning',
        'Blocked work needs an owner decision or next check.',
        'Review blocker',
      )
    : alert('stale', 'warning', 'No movement in more than 48 hours.', 'Move task')
}

function otherAlerts(
  { issues, stale, decisions, boardroom, tasks }: TeamStateInput,
  operatorName: string,
): TeamAlert[] {
  const { queued, items } = decisions
  const [post] = boardroom.posts
  return [
    ...issues.map((issue): TeamAlert => {
      const title = issue.automation || issue.code || 'System issue'
      const body = issue.message || issue.actionPathLabel || 'Needs system triage.'
      const suggested = { title: triageTitle(title), detail: body, severity: issue.severity }
      return {
        id: `ops-${issue.id || issue.automation || issue.code}`,
        severity: issue.severity,
        source: 'system',
        owner: SYSTEM_OWNER,
        title,
        body,
        primaryAction: 'Convert to task',
        isConverted: findSuggestedTask(tasks.rows, suggested) !== undefined,
      }
    }),
    ...stale.map(
      ({ label, note }): TeamAlert => ({
        id: `freshness-${label}`,
        severity: 'warning',
        source: 'freshness',
        owner: SYSTEM_OWNER,
        title: label,
        body: note || 'Signal is stale.',
        primaryAction: 'Refresh source',
      }),
    ),
    ...(queued
      ? [
          {
            id: 'queued-decisions',
            severity: 'info' as const,
            source: 'decisions' as const,
            owner: operatorName,
            title: counted(queued, 'queued decision'),
            body: items.slice(0, 2).join(' · ') || 'Review queued decisions.',
            primaryAction: 'Review decisions',
          },
        ]
      : []),
    ...(post
      ? [
          {
            id: `boardroom-${post.messageId || post.ts || post.title}`,
            severity: 'info' as const,
            source: 'boardroom' as const,
            owner: post.agent || 'Boardroom',
            title: post.title || 'New boardroom post',
            body: post.body || 'Boardroom has new activity.',
            primaryAction: 'Open boardroom',
          },
        ]
      : []),
  ]
}

/** Keeps one alert for each source and title, if possible one that hasn't become a task. */
function uniqueAlerts(alerts: readonly TeamAlert[]): TeamAlert[] {
  const unique = new Map<string, TeamAlert>()
  for (const alert of alerts) {
    const key = JSON.stringify([alert.source, alert.title])
    const known = unique.get(key)
    if (!known || (known.isConverted && !alert.isConverted)) unique.set(key, alert)
  }
  return [...unique.values()]
}
