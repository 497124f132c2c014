/*
 * Decides what can be done about an alert and supplies the code that does it. The kind of the
 * alert picks a list of actions, of which only those of kind "mutate" carry a run function; the
 * others name a persona or a view for the caller to open. A run gets the bridge and callbacks as
 * arguments, answers with a sentence to announce, and throws to report a failure. The alert desk
 * relies on this to tell success from failure.
 */
import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { tasksDateKey } from '../../../shared/tasks/pacific-dates.ts'
import { triageTitle } from '../../../shared/tasks/suggested.ts'
import { DEFAULT_TENANT, type TaskPatch } from '../../../shared/tasks/types.ts'
import type { TeamAlert } from '../../../shared/team/types.ts'
import { findPersona } from '../../personas/find-persona.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { findSuggestedTaskNow } from '../../tasks/triage/find-suggested-task.ts'
import { dispatchTasksChanged, taskProblem } from '../../workbench/task-changes.ts'
import type { ViewId } from '../../workbench/view-ids.ts'
import { changeTeamTask } from '../screen/change-task.ts'
import { classifyTeamAlert } from './alert-kind.ts'

export interface AlertWork {
  kind: 'mutate'
  /**
   * Must be unique among the actions of one alert: it tells which button is busy and which action
   * Retry repeats.
   */
  key: string
  label: string
  /** Answers what was done, for the operator to read. Rejects with the reason if it can't be done. */
  run: (parts: WorkParts) => Promise<string>
  /** Whether the work settles the alert. */
  settles: boolean
}

export type TeamAlertAction =
  | AlertWork
  | { kind: 'chat'; key: string; persona: PersonaCatalogEntry }
  | { kind: 'nav'; key: string; label: string; view: ViewId }

export interface WorkParts {
  bridge: Pick<KelvoOS, 'taskGet' | 'taskUpdate' | 'taskComplete' | 'taskAdd' | 'tasksList'>
  refresh: () => Promise<unknown>
  alertConverted: (id: string) => void
}

/** The actions that fit an alert, the likeliest first. */
export function TeamPageAlertActions(alert: TeamAlert, isConverted: boolean): TeamAlertAction[] {
  const { title, primaryAction } = alert
  // Builds work that changes the alert's own task. The patch is a function so that dates are
  // worked out when the action runs; a row left open past midnight would otherwise set yesterday
  // as "today".
  const change = (
    key: string,
    label: string,
    patch: () => TaskPatch | 'complete',
    done: string,
  ): AlertWork => ({
    kind: 'mutate',
    key,
    label,
    settles: true,
    // Both the task's id and its revision are needed before anything is sent. Since the function
    // is async, these throws become rejections, which the desk shows in the row.
    async run({ bridge }) {
      const { taskId, taskUpdatedAt } = alert
      if (!taskId) throw new Error('No task attached to this alert')
      if (!taskUpdatedAt) throw new Error('Task revision unavailable; refresh and retry')
      const task = { id: taskId, updated_at: taskUpdatedAt }
      return changeTeamTask(bridge, task, patch(), `${done}: ${title}`)
    },
  })
  // The key picks the day offset and the wording together: "tomorrow" gives offset 1 and announces
  // "Rescheduled to tomorrow" with the title.
  const due = (key: 'today' | 'tomorrow', label: string) =>
    change(
      key,
      label,
      () => ({ due: tasksDateKey(key === 'today' ? 0 : 1) }),
      `Rescheduled to ${key}`,
    )
  const done = change('done', 'Done', () => 'complete', 'Completed')

  // The order within each list is a rule, not a taste: the row binds Enter and 1 to the first
  // action and 2 to the second. A task alert gets its kind from its id, so "task-blocked-7" offers
  // Unblock and then Done, and an id of no known form counts as stale.
  switch (classifyTeamAlert(alert)) {
    case 'missed':
      return [due('today', 'Today'), due('tomorrow', 'Tomorrow')]
    case 'blocked':
      return [change('unblock', 'Unblock', () => ({ status: 'open' }), 'Unblocked'), done]
    case 'stale':
      return [done, due('today', 'Due today')]
    // Once converted, the chat moves up to first place and so to Enter. Without the persona
    // either, the list is empty.
    case 'system': {
      const persona = findPersona('oskin', ['id'])
      return [
        ...(isConverted ? [] : [conversion(alert)]),
        ...(persona ? [{ kind: 'chat' as const, key: 'triage', persona }] : []),
      ]
    }
    // Doesn't settle the alert, because asking the sources again may well find them as old as
    // before. The row stays usable.
    case 'freshness':
      return [
        {
          kind: 'mutate',
          key: 'recheck',
          label: 'Re-check',
          settles: false,
          run: ({ refresh }) => refresh().then(() => 'Sources re-checked'),
        },
      ]
    // An empty primaryAction falls back to the fixed label, so the button is never without a name.
    case 'decisions':
      return [nav(primaryAction || 'Review decisions', 'mind')]
    case 'boardroom':
      return [nav(primaryAction || 'Open boardroom', 'boardroom')]
  }
}

function nav(label: string, view: ViewId): TeamAlertAction {
  return { kind: 'nav', key: 'open', label, view }
}

/**
 * Not settling, since a new task doesn't end the cause of the alert. The converted mark is what
 * takes this action away.
 */
function conversion({ id, severity, title, body }: TeamAlert): AlertWork {
  const isCritical = severity === 'critical'
  return {
    kind: 'mutate',
    key: 'convert',
    label: 'Convert to task',
    settles: false,
    // Looks for the task first, because the same alert may have been converted elsewhere. If it is
    // found, the alert is marked all the same and nothing is added.
    async run({ bridge, alertConverted }) {
      const taskTitle = triageTitle(title)
      if (await findSuggestedTaskNow(bridge, { title: taskTitle, detail: body, severity })) {
        alertConverted(id)
        return `Somebody was faster: “${taskTitle}” is in the queue.`
      }
      // A critical alert becomes a task of high priority with a due date, any other a medium one
      // with none.
      const answer = await bridge.taskAdd(DEFAULT_TENANT, {
        title: taskTitle,
        notes: body,
        source: 'suggestion',
        priority: isCritical ? 'high' : 'med',
        assigneeName: 'Oskin',
        project: 'system-triage',
        due: isCritical ? tasksDateKey() : null,
        tags: ['team-alert', severity],
      })
      // A refusal comes back as an answer, not as a rejection, so it is thrown here. It must come
      // before the mark, or a failed conversion would hide the action needed to try again.
      if (!answer.ok) throw new Error(taskProblem(answer.error) || 'Could not create task')
      alertConverted(id)
      dispatchTasksChanged()
      return `Converted to task: ${title}`
    },
  }
}
