import { compareText } from '../../shared/compare.ts'
import { taskDueDateKey, tasksDateKey } from '../../shared/tasks/pacific-dates.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import { resolveCoreRoot, siteConfig } from '../application/core/site-config.ts'
import { credentialsFolder } from '../application/storage/user-folders.ts'
import type { GoogleClient } from '../google/client.ts'
import { CLIENT_FILE } from '../google/client-block.ts'
import { connectGoogle, findGoogleFiles } from '../google/connect.ts'

/**
 * Reads and completes tasks in the operator's Google lists, for scripts that bring them into the
 * team's store. The app itself shows only that store.
 */

interface TaskList {
  id: string
  label: string
}

const TIERS = ['overdue', 'today', 'upcoming'] as const
type Tier = (typeof TIERS)[number]

interface GoogleTask {
  id: string
  listId: string
  list: string
  title: string
  notes: string
  due: string | null
  status: string
  updated: string | null
  tier: Tier
}

type GoogleTasksReport = { lists: readonly TaskList[]; items: GoogleTask[] } & (
  | { available: true; status: 'ok' }
  | { available: false; status: 'missing_credentials' }
  | { available: false; status: 'error'; error: string }
)

const MOST_TASKS = 100
const FOLDERS = [credentialsFolder(), resolveCoreRoot()]

/** The site's own lists; the app ships none. */
export const TASK_LISTS: readonly TaskList[] = siteConfig()
  .gtasksLists.map((list) => ({ id: text(record(list).id), label: text(record(list).label) }))
  .filter(({ id }) => id)

export function authState() {
  const { clientFile, tokenFile } = findGoogleFiles('tasks', FOLDERS)
  return {
    available: Boolean(clientFile && tokenFile),
    tokenPath: tokenFile ?? null,
    credentialsPath: clientFile ?? null,
    lists: TASK_LISTS,
  }
}

/** Overdue, today or upcoming, by the due day, which Google writes as a midnight in UTC. */
export function taskTier(task: { due?: string | null }): Tier {
  const due = taskDueDateKey(task.due?.slice(0, 10))
  const today = tasksDateKey()
  if (!due || due > today) return 'upcoming'
  return due === today ? 'today' : 'overdue'
}

export async function fetchGoogleTasks(): Promise<GoogleTasksReport> {
  const nothing = { lists: TASK_LISTS, items: [] }
  if (!authState().available) return { available: false, status: 'missing_credentials', ...nothing }
  try {
    const google = await makeClient()
    const items: GoogleTask[] = []
    for (const list of TASK_LISTS) items.push(...(await openTasks(google, list)))
    items.sort(
      (a, b) =>
        TIERS.indexOf(a.tier) - TIERS.indexOf(b.tier) ||
        compareText(a.due ?? '9999', b.due ?? '9999') ||
        a.title.localeCompare(b.title),
    )
    return { available: true, status: 'ok', lists: TASK_LISTS, items }
  } catch (error) {
    return { available: false, status: 'error', error: errorMessage(error), ...nothing }
  }
}

export async function completeGoogleTask(tasklist: string, taskId: string) {
  if (!tasklist || !taskId) throw new Error('tasklist and task id are required')
  const google = await makeClient()
  const completedAt = new Date().toISOString()
  const path = `/lists/${encodeURIComponent(tasklist)}/tasks/${encodeURIComponent(taskId)}`
  const body = { status: 'completed', completed: completedAt }
  await google.request('tasks', path, { method: 'PATCH', body })
  return { ok: true as const, completedAt }
}

async function openTasks(google: GoogleClient, list: TaskList): Promise<GoogleTask[]> {
  const query = { showCompleted: false, showHidden: false, maxResults: MOST_TASKS }
  const path = `/lists/${encodeURIComponent(list.id)}/tasks`
  const { items } = record(await google.request('tasks', path, { query }))
  return (Array.isArray(items) ? items : []).map((item) => {
    const { id, title, notes, due, status, updated } = record(item)
    return {
      id: text(id),
      listId: list.id,
      list: list.label,
      title: text(title).trim(),
      notes: text(notes).trim(),
      due: text(due) || null,
      status: text(status) || 'needsAction',
      updated: text(updated) || null,
      tier: taskTier({ due: text(due) }),
    }
  })
}

function makeClient(): Promise<GoogleClient> {
  const { clientFile, tokenFile } = findGoogleFiles('tasks', FOLDERS)
  const missing = [!clientFile && CLIENT_FILE, !tokenFile && 'google-tasks-token.json']
  const names = missing.filter(Boolean).join(', ')
  if (names) throw new Error(`Google Tasks credentials unavailable: ${names}`)
  return connectGoogle('tasks', FOLDERS)
}
