import type { TaskRecord } from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { shouldSyncTask } from './calendar-event.ts'
import type { CalendarSync } from './tasks-calendar-sync.ts'

interface ChangedTask {
  tenant: string
  task: TaskRecord
}

export type CalendarPush = ReturnType<typeof createCalendarPush>

/**
 * Brings changed tasks into the calendar, in the background. Each is brought over once at a time and
 * always as it is by then: an older state that ended last would leave its date there.
 */
export function createCalendarPush(sync: Pick<CalendarSync, 'pushTask' | 'removeEvent'>) {
  const latest = new Map<string, ChangedTask>()

  async function bringOver({ tenant, task }: ChangedTask): Promise<void> {
    if (!shouldSyncTask(task)) {
      await sync.removeEvent(task.calendar_event_id)
      return
    }
    try {
      const stamp = await sync.pushTask(tenant, task)
      if (stamp && !stamp.compensated) {
        console.warn(
          '[calendar-sync] CAS conflict left an unlinked but task-keyed event; next eligible sync will reuse it',
        )
      }
    } catch (error) {
      console.warn(`[calendar-sync] upsert failed (non-fatal): ${errorMessage(error)}`)
    }
  }

  async function follow(id: string): Promise<void> {
    let done: ChangedTask | undefined
    for (let next = latest.get(id); next && next !== done; next = latest.get(id)) {
      await bringOver(next)
      done = next
    }
    latest.delete(id)
  }

  return function followTask(tenant: string, task: TaskRecord): void {
    const waiting = latest.get(task.id)
    if (waiting && waiting.task.updated_at > task.updated_at) return
    if (!waiting && !shouldSyncTask(task) && !task.calendar_event_id) return
    latest.set(task.id, { tenant, task })
    if (!waiting) void follow(task.id)
  }
}
