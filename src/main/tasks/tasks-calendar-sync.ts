import { TaskStoreError } from '../../shared/tasks/store-error.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { record, text } from '../../shared/values.ts'
import { type GoogleClient, GoogleError } from '../google/client.ts'
import { eventBody, shouldSyncTask } from './calendar-event.ts'
import type { TaskStore } from './store.ts'

export interface CalendarSyncResult {
  eventId: string
  /** This call made the event. */
  created: boolean
}

export interface CalendarStampResult {
  stamped: boolean
  /** The task has changed since the event was made from it. */
  conflict: boolean
  /** Nothing was left behind: an event that a conflict left without its task is gone again. */
  compensated: boolean
}

export type CalendarSync = ReturnType<typeof createCalendarSync>

export function calendarTarget(): string {
  return process.env.ORRELIN_CALENDAR_ID || 'primary'
}

/** Keeps one event for each task that is due. `connect` fails without the operator's consent. */
export function createCalendarSync(
  connect: () => Promise<GoogleClient>,
  shared: Pick<TaskStore, 'updateTask' | 'listTasks'>,
  calendarId: string,
) {
  const events = `/calendars/${encodeURIComponent(calendarId)}/events`
  const eventPath = (eventId: string) => `${events}/${encodeURIComponent(eventId)}`

  async function findTaskEventId(google: GoogleClient, taskId: string): Promise<string | null> {
    const query = {
      privateExtendedProperty: `orrelinTaskId=${taskId}`,
      maxResults: 1,
      singleEvents: true,
    }
    const { items } = record(await google.request('calendar', events, { query }))
    const ids = (Array.isArray(items) ? items : []).map((item) => text(record(item).id))
    return ids.find(Boolean) ?? null
  }

  /** Whether the event was still there. */
  async function updateEvent(google: GoogleClient, eventId: string, task: TaskRecord) {
    try {
      const request = { method: 'PUT', body: eventBody(task) } as const
      const event = await google.request('calendar', eventPath(eventId), request)
      return record(event).status !== 'cancelled'
    } catch (error) {
      if (error instanceof GoogleError && (error.status === 404 || error.status === 410)) {
        return false
      }
      throw error
    }
  }

  async function syncTask(task: TaskRecord): Promise<CalendarSyncResult | null> {
    if (!shouldSyncTask(task)) return null
    const google = await connect()
    // Closing a task deletes its event but leaves the id, so a reopened one may name a deleted event.
    const linked = task.calendar_event_id
    if (linked && (await updateEvent(google, linked, task))) {
      return { eventId: linked, created: false }
    }
    const found = await findTaskEventId(google, task.id)
    if (found && found !== linked && (await updateEvent(google, found, task))) {
      return { eventId: found, created: false }
    }
    const request = { method: 'POST', body: eventBody(task) } as const
    const eventId = text(record(await google.request('calendar', events, request)).id)
    if (!eventId) throw new Error('the calendar answered without an event')
    return { eventId, created: true }
  }

  async function removeEvent(eventId: string | null): Promise<boolean> {
    if (!eventId) return false
    try {
      const google = await connect()
      await google.request('calendar', eventPath(eventId), { method: 'DELETE' })
      return true
    } catch {
      return false
    }
  }

  /** Links the task to its event, if it is still the task that the event was made from. */
  async function stampCalendarEvent(
    tenant: string,
    task: TaskRecord,
    { eventId, created }: CalendarSyncResult,
  ): Promise<CalendarStampResult> {
    try {
      const options = { ifUpdatedAt: task.updated_at }
      await shared.updateTask(tenant, task.id, { calendar_event_id: eventId }, options)
      return { stamped: true, conflict: false, compensated: true }
    } catch (error) {
      if (!(error instanceof TaskStoreError && error.conflict)) throw error
      // An older event stays: the next sync finds it by its property.
      const compensated = created ? await removeEvent(eventId) : true
      return { stamped: false, conflict: true, compensated }
    }
  }

  /** Brings the calendar in line with the task; null when there was nothing to link. */
  async function pushTask(tenant: string, task: TaskRecord): Promise<CalendarStampResult | null> {
    const result = await syncTask(task)
    if (!result || result.eventId === task.calendar_event_id) return null
    return stampCalendarEvent(tenant, task, result)
  }

  return {
    syncTask,
    stampCalendarEvent,
    removeEvent,
    pushTask,
    /** All tasks of a tenant in one pass. The app itself goes task by task. */
    async syncDue(tenant: string) {
      const counts = { synced: 0, conflicts: 0, uncompensated: 0 }
      for (const task of await shared.listTasks(tenant)) {
        const stamp = await pushTask(tenant, task)
        if (stamp?.stamped) counts.synced += 1
        if (stamp?.conflict) counts.conflicts += 1
        if (stamp && !stamp.compensated) counts.uncompensated += 1
      }
      return counts
    },
  }
}
