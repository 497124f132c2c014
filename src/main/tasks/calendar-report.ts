import type { GoogleSetup } from '../../shared/google.ts'
import type { CalendarItem, TasksCalendarReport } from '../../shared/tasks/types.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import { type GoogleClient, GoogleError } from '../google/client.ts'
import { isTaskEvent } from './calendar-event.ts'

const WEEK_MS = 7 * 24 * 3_600_000
const MOST_EVENTS = 50
/** The most events that Google gives at a time. */
const PAGE_SIZE = 250
/** Google's answers to a refused renewal, a refused token, and one that was given for something else. */
const NO_ACCESS = [400, 401, 403]

/** The coming week of the operator's own calendar. Never fails: the report says what is missing. */
export async function readCalendarReport(
  connect: () => Promise<GoogleClient>,
  setup: () => GoogleSetup,
): Promise<TasksCalendarReport> {
  const now = new Date()
  return {
    generatedAt: now.toISOString(),
    tasks: { available: false, status: 'disabled', items: [], lists: [] },
    calendar: await readCalendar(connect, setup, now),
  }
}

async function readCalendar(
  connect: () => Promise<GoogleClient>,
  setup: () => GoogleSetup,
  now: Date,
): Promise<TasksCalendarReport['calendar']> {
  let google: GoogleClient | undefined
  try {
    google = await connect()
    const events = await readEvents(google, now)
    return { available: true, status: 'ok', items: events.slice(0, MOST_EVENTS).map(calendarItem) }
  } catch (error) {
    const failure = { available: false, status: 'error', error: errorMessage(error) } as const
    const hasAccess = google && !(error instanceof GoogleError && NO_ACCESS.includes(error.status))
    return { ...failure, items: [], ...(!hasAccess && setup()) }
  }
}

/** The calendar's events without those that stand for tasks, which the queue has already. */
async function readEvents(google: GoogleClient, now: Date): Promise<unknown[]> {
  const events: unknown[] = []
  let pageToken: string | undefined
  do {
    const query = {
      timeMin: now.toISOString(),
      timeMax: new Date(now.getTime() + WEEK_MS).toISOString(),
      singleEvents: true,
      orderBy: 'startTime',
      maxResults: PAGE_SIZE,
      ...(pageToken && { pageToken }),
    }
    const page = record(await google.request('calendar', '/calendars/primary/events', { query }))
    if (Array.isArray(page.items)) events.push(...page.items.filter((item) => !isTaskEvent(item)))
    pageToken = text(page.nextPageToken)
  } while (pageToken && events.length < MOST_EVENTS)
  return events
}

function calendarItem(event: unknown): CalendarItem {
  const { id, summary, start, end, location } = record(event)
  return {
    id: text(id),
    title: text(summary) || '(no title)',
    start: eventMoment(start),
    end: eventMoment(end),
    location: text(location),
  }
}

/** An event that lasts all day has a date only. */
function eventMoment(time: unknown): string | null {
  const { dateTime, date } = record(time)
  return text(dateTime) || text(date) || null
}
