import { useRef } from 'react'
import { Virtualizer } from 'virtua'
import { counted } from '../../../shared/counted.ts'
import { googleCalendarDayLink } from '../../../shared/tasks/date-labels.ts'
import { taskOwnerLabel } from '../../../shared/tasks/owners.ts'
import { isTaskOverdue } from '../../../shared/tasks/queue-lanes.ts'
import type { CalendarItem, TaskRecord, TasksCalendarReport } from '../../../shared/tasks/types.ts'
import { Button } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { useMinute } from '../../widgets/clock.ts'
import { Spinner } from '../../widgets/Spinner.tsx'
import { DoneButton } from '../parts/DoneButton.tsx'
import { PriorityDot } from '../parts/PriorityDot.tsx'
import { useStrikeThrough } from '../parts/strike.ts'
import { eventKey, partDay } from './day-events.ts'
import styles from './TodayPlanSection.module.css'

interface TodayPlanSectionProps {
  ready: boolean
  events: readonly CalendarItem[]
  calendar: TasksCalendarReport['calendar'] | undefined
  /** Open tasks that are due today or were before. */
  dueTasks: readonly TaskRecord[]
  doneCount: number
  todayKey: string
  onComplete: (task: TaskRecord) => void
  onReveal: (id: string) => void
  onConnect: () => void
  onPrepTask: (event: CalendarItem) => void
  onOpenDay: (event: CalendarItem) => void
}

const TIME = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' })
const DUE_HEIGHT = 28

export function TodayPlanSection(props: TodayPlanSectionProps) {
  const { ready, events, calendar, dueTasks, doneCount, onConnect } = props
  const now = useMinute()
  const { allDay, timed } = partDay(events)
  const nowAt = timed.findIndex(({ startMs }) => startMs >= now)
  const meetings = counted(events.length, 'meeting')

  return (
    <section aria-label="Today" className={styles.plan}>
      <header>
        <h2>Today</h2>
        <span>
          {ready ? `${meetings} · ${dueTasks.length} due` : 'loading…'}
          {ready && doneCount > 0 && ` · ${doneCount} done`}
        </span>
      </header>
      {!ready && <Spinner label="Loading today’s plan" />}
      {ready && !calendar?.available && (
        <p>
          Tasks only —{' '}
          <button type="button" className={styles.link} onClick={onConnect}>
            {calendar?.setupCommand
              ? 'connect Calendar to see meetings here'
              : "Google Calendar didn't answer"}
          </button>
          .
        </p>
      )}
      {ready && events.length === 0 && dueTasks.length === 0 && (
        <p>
          {calendar?.available
            ? 'No meetings, nothing due — press N to capture.'
            : 'Nothing due — press N to capture.'}
        </p>
      )}
      {ready && allDay.length > 0 && (
        <>
          <h3>All-day events</h3>
          <ul>
            {allDay.map((event, at) => (
              <EventRow key={eventKey(event, at)} event={event} time="all day" {...props} />
            ))}
          </ul>
        </>
      )}
      {ready && timed.length > 0 && (
        <>
          <h3>Meetings</h3>
          <ul>
            {timed.flatMap(({ event, startMs }, at) => [
              at === nowAt && <NowLine key="now" now={now} />,
              <EventRow
                key={eventKey(event, at)}
                event={event}
                time={TIME.format(startMs)}
                isPast={startMs < now}
                {...props}
              />,
            ])}
            {nowAt < 0 && <NowLine now={now} />}
          </ul>
        </>
      )}
      {ready && dueTasks.length > 0 && <DueList {...props} />}
    </section>
  )
}

function NowLine({ now }: { now: number }) {
  return <li className={styles.now}>now · {TIME.format(now)}</li>
}

interface EventRowProps extends Pick<TodayPlanSectionProps, 'onPrepTask' | 'onOpenDay'> {
  event: CalendarItem
  time: string
  isPast?: boolean
}

function EventRow({ event, time, isPast, onPrepTask, onOpenDay }: EventRowProps) {
  const { title, location, start } = event
  const link = googleCalendarDayLink(start)
  return (
    <li className={classNames(styles.event, isPast && styles.past)}>
      <time>{time}</time>
      <span className={styles.what}>
        <strong>{title}</strong>
        {location && <small>{location}</small>}
      </span>
      <span className={styles.ways}>
        <Button look="quiet" onClick={() => onPrepTask(event)}>
          Prep task
        </Button>
        {link && (
          <Button
            look="quiet"
            title="Opens in your browser"
            aria-label={`Open Google Calendar to ${link.dateLabel}`}
            onClick={() => onOpenDay(event)}
          >
            Open ↗
          </Button>
        )}
      </span>
    </li>
  )
}

/** The due tasks, in a box that scrolls on its own: many of them may be overdue. */
function DueList({ dueTasks, todayKey, onComplete, onReveal }: TodayPlanSectionProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const { striking, strike } = useStrikeThrough(onComplete)
  const isLate = (task: TaskRecord) => Number(isTaskOverdue(task, todayKey))
  const tasks = dueTasks.toSorted((a, b) => isLate(a) - isLate(b))
  return (
    <>
      <h3>Due today</h3>
      <div ref={scroller} className={styles.due}>
        <Virtualizer as="ul" item="li" scrollRef={scroller} data={tasks} itemSize={DUE_HEIGHT}>
          {(task) => {
            const { id, title, priority } = task
            return (
              <div key={id} className={classNames(styles.task, striking.has(id) && styles.struck)}>
                <DoneButton
                  isDone={striking.has(id)}
                  title="Mark done"
                  label={`Mark done: ${title}`}
                  onClick={() => strike(task)}
                />
                <PriorityDot priority={priority} />
                <button
                  type="button"
                  className={styles.name}
                  title="Show this task on the board"
                  onClick={() => onReveal(id)}
                >
                  {title}
                </button>
                {isTaskOverdue(task, todayKey) && <em>overdue</em>}
                <small>{taskOwnerLabel(task)}</small>
              </div>
            )
          }}
        </Virtualizer>
      </div>
    </>
  )
}
