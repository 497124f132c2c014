import { type Ref, useState } from 'react'
import { formatEventTime, googleCalendarDayLink } from '../../../shared/tasks/date-labels.ts'
import type { CalendarItem, TasksCalendarReport } from '../../../shared/tasks/types.ts'
import { Button } from '../../widgets/Button.tsx'
import { CommandBlock } from '../../widgets/CommandBlock.tsx'
import { Note } from '../../widgets/Note.tsx'
import { GoogleClientSteps } from '../../workbench/GoogleClientSteps.tsx'
import styles from './CalendarColumn.module.css'
import { eventKey } from './day-events.ts'
import { explainCalendarError } from './explain-calendar-error.ts'

const MOST_EVENTS = 24

interface EventActions {
  onPrepTask: (event: CalendarItem) => void
  onCopy: (event: CalendarItem) => void
  onOpenDay: (event: CalendarItem) => void
}

interface CalendarColumnProps extends EventActions {
  ref: Ref<HTMLElement>
  calendar: TasksCalendarReport['calendar'] | undefined
  /** Without today's: those are in the plan. */
  laterEvents: readonly CalendarItem[]
  detailsOpen: boolean
  onToggleDetails: (isOpen: boolean) => void
  onOpenCalendar: () => void
}

export function CalendarColumn(props: CalendarColumnProps) {
  const { calendar, laterEvents, detailsOpen, onToggleDetails, onOpenCalendar, ...actions } = props
  const [expanded, setExpanded] = useState<string | null>(null)
  return (
    <section ref={props.ref} aria-label="Calendar" className={styles.calendar}>
      <header>
        <h2>Calendar</h2>
        {calendar?.available && (
          <>
            <span>{laterEvents.length} upcoming</span>
            <Button
              look="quiet"
              title="Opens in your browser"
              aria-label="Open Google Calendar in your browser"
              onClick={onOpenCalendar}
            >
              ↗
            </Button>
          </>
        )}
      </header>
      {calendar?.available === false && (
        <Note>
          <div className={styles.problem}>
            {calendar.setupCommand ? (
              <>
                <strong>Google Calendar isn't connected.</strong>
                {calendar.missingClient && (
                  <>
                    <p>First, Google wants a client of your own. You make it once, for free:</p>
                    <GoogleClientSteps client={calendar.missingClient} />
                  </>
                )}
                <p>
                  {calendar.missingClient ? 'Then' : 'To see your meetings here,'} run this in your
                  terminal and allow the calendar:
                </p>
                <CommandBlock command={calendar.setupCommand} />
                <p>Then press Refresh.</p>
              </>
            ) : (
              <strong>Google Calendar didn't answer.</strong>
            )}
            <details
              open={detailsOpen}
              onToggle={(event) => onToggleDetails(event.currentTarget.open)}
            >
              <summary>Show technical details</summary>
              <p>{calendar.error}</p>
              <p>{explainCalendarError(calendar.error)}</p>
            </details>
          </div>
        </Note>
      )}
      {calendar?.available && (
        <>
          <h3>Upcoming</h3>
          {laterEvents.length === 0 && (
            <p>
              No upcoming events on the primary calendar. Today’s events live in the plan above.
            </p>
          )}
        </>
      )}
      {laterEvents.slice(0, MOST_EVENTS).map((event, at) => {
        const key = eventKey(event, at)
        const isExpanded = key === expanded
        return (
          <TasksCalendarPageEventRow
            key={key}
            event={event}
            isExpanded={isExpanded}
            onToggle={() => setExpanded(isExpanded ? null : key)}
            {...actions}
          />
        )
      })}
      {laterEvents.length > MOST_EVENTS && (
        <p>The next {MOST_EVENTS} are listed. Google Calendar has the rest.</p>
      )}
    </section>
  )
}

interface EventRowProps extends EventActions {
  event: CalendarItem
  isExpanded: boolean
  onToggle: () => void
}

function TasksCalendarPageEventRow(props: EventRowProps) {
  const { event, isExpanded, onToggle, onPrepTask, onCopy, onOpenDay } = props
  const { title, start, end, location } = event
  const link = googleCalendarDayLink(start)
  const place = location && ` · ${location}`
  return (
    <div className={styles.event}>
      <button type="button" aria-expanded={isExpanded} onClick={onToggle}>
        <strong>{title}</strong>
        <small>
          {formatEventTime(start)}
          {place}
        </small>
      </button>
      {isExpanded && (
        <div>
          <p>
            {formatEventTime(start)}
            {end && ` → ${formatEventTime(end)}`}
            {place}
          </p>
          <Button look="primary" onClick={() => onPrepTask(event)}>
            Add prep task
          </Button>
          <Button onClick={() => onCopy(event)}>Copy details</Button>
          {link && (
            <Button
              title="Opens in your browser"
              aria-label={`Open Google Calendar to ${link.dateLabel}`}
              onClick={() => onOpenDay(event)}
            >
              Open in Google Calendar ↗
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
