import { taskDueDateKey, tasksDateKey } from '../../../shared/tasks/pacific-dates.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { teamTaskLane } from '../../../shared/team/lanes.ts'
import type { TeamAlert } from '../../../shared/team/types.ts'
import { classifyTeamAlert } from '../alerts/alert-kind.ts'

/** What an agent is told of the work that its chat is opened for. */

const BRIEF_MAX_CHARS = 1200

export function buildTeamAlertChatBrief(alert: TeamAlert): string {
  const { title, body, severity, source, owner } = alert
  const kind = classifyTeamAlert(alert)
  const isLane = kind === 'missed' || kind === 'blocked' || kind === 'stale'
  return joined([
    'Brief from the Orrelin OS Team tab — please start working this item.',
    `Alert: ${title}`,
    body && `Details: ${body}`,
    `Severity: ${severity}`,
    `Source: ${source}`,
    isLane && `Lane: ${kind}`,
    owner && `Owner: ${owner}`,
  ])
}

export function buildTaskChatBrief(task: TaskRecord): string {
  const { title, notes, priority, due, project } = task
  return joined([
    'Brief from the Orrelin OS Team tab — please start working this task.',
    `Task: ${title}`,
    notes && `Notes: ${notes}`,
    `Priority: ${priority}`,
    `Lane: ${teamTaskLane(task, tasksDateKey())}`,
    due ? `Due: ${taskDueDateKey(due) ?? due}` : 'No due date yet',
    project && `Project: ${project}`,
  ])
}

function joined(parts: (string | false | null)[]): string {
  return parts.flatMap((part) => (part ? part.trim().replace(/\.$/, '') : [])).join('. ')
}

/** One line without anything that a terminal takes for a key. */
export function sanitizeChatBrief(brief: string): string {
  return brief
    .split(/\r\n?|\n/)
    .map((line) => line.trim())
    .filter(Boolean)
    .join('; ')
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
    .slice(0, BRIEF_MAX_CHARS)
}
