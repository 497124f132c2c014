import { formatEventTime, googleCalendarDayLink } from '../../../shared/tasks/date-labels.ts'
import { taskDueDateKey, tasksDateKey } from '../../../shared/tasks/pacific-dates.ts'
import type { CalendarItem } from '../../../shared/tasks/types.ts'
import { kelvoOS } from '../../bridge.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { TaskQueue } from '../store/use-task-store.ts'

const CALENDAR_URL = 'https://calendar.google.com/'

/** What the operator can do about a calendar event. The event itself is never changed. */
export function useEventActions(addTask: TaskQueue['addTask'], announce: Say) {
  async function open(url: string, what: string): Promise<void> {
    try {
      await kelvoOS.openExternalUrl(url)
      announce(`Opened ${what} in your browser`)
    } catch {
      announce("Couldn't open your browser — link-outs need a newer app build", 'warn')
    }
  }

  async function addPrepTask({ title, start, location }: CalendarItem): Promise<void> {
    const { task, error } = await addTask({
      title: `Prep: ${title}`,
      notes: `Prep for ${title} — ${formatEventTime(start)}${location && ` · ${location}`}`,
      due: taskDueDateKey(start) ?? tasksDateKey(),
      priority: 'med',
      source: 'app',
      tags: ['event-prep'],
    })
    if (task) announce(`Prep task added: ${title}`)
    else announce(`Couldn't add prep task: ${error || 'task backend offline'}`, 'warn')
  }

  async function copy({ title, start, location }: CalendarItem): Promise<void> {
    const details = [title, formatEventTime(start), location].filter(Boolean).join('\n')
    try {
      await navigator.clipboard.writeText(details)
      announce('Copied event details')
    } catch {
      announce("Couldn't copy — clipboard unavailable", 'warn')
    }
  }

  return {
    onPrepTask: (event: CalendarItem) => void addPrepTask(event),
    onCopy: (event: CalendarItem) => void copy(event),
    onOpenDay(event: CalendarItem): void {
      const link = googleCalendarDayLink(event.start)
      if (link) void open(link.url, `Google Calendar — ${link.dateLabel}`)
    },
    onOpenCalendar: () => void open(CALENDAR_URL, 'Google Calendar'),
  }
}
