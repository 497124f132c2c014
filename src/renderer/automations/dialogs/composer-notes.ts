import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { nextFireMs } from '../../../shared/schedules/next-fire.ts'
import { SCHEDULE_FORMAT_EXAMPLES } from '../../../shared/schedules/picker.ts'
import { formatFireDateTime } from '../model/fire-times.ts'
import { routeAutomationOwner } from '../model/owner-routes.ts'

interface ComposerNote {
  text: string
  isWarning?: boolean
}

function readSchedule(schedule: string, now: Date) {
  const times = classifySchedule(schedule)
  const next = nextFireMs(times, now)
  return { ...times, next: next && formatFireDateTime(next) }
}

/** Says when an interval runs next. A job that is being written never ran: no time can be named. */
function afterLastRun(minutes: number): string {
  return `${minutes === 1 ? 'a minute' : `${minutes} minutes`} after its last run`
}

export function describeDraftSchedule(schedule: string, now: Date): ComposerNote {
  const { kind, cron, everyMinutes, next } = readSchedule(schedule, now)
  if (kind === 'manual') {
    return { text: 'Manual; never scheduled, it would run only when triggered.' }
  }
  if (everyMinutes) {
    return { text: `Once the scheduler ships, it would run ${afterLastRun(everyMinutes)}.` }
  }
  if (next) {
    return {
      text: `Parses as cron ${cron}. Once the scheduler ships, the next run would be ${next}.`,
    }
  }
  return {
    text: cron
      ? `Recognized as cron ${cron}, but no fire time results from it.`
      : `This schedule will not parse. Supported: ${SCHEDULE_FORMAT_EXAMPLES}.`,
    isWarning: true,
  }
}

export function describeRowSchedule(schedule: string, now: Date): ComposerNote {
  const { kind, cron, everyMinutes, next } = readSchedule(schedule, now)
  if (kind === 'manual') {
    return { text: 'Parses as manual — never scheduled, runs only when you trigger it.' }
  }
  if (everyMinutes) {
    return { text: `Parses as an interval — fires ${afterLastRun(everyMinutes)}.` }
  }
  if (next) return { text: `Parses as cron ${cron} — next fire ${next}.` }
  return {
    text: cron
      ? `Recognized as cron ${cron}, but no fire time results — this row will land in Unscheduled.`
      : `Will not parse — this row will land in Unscheduled. Supported: ${SCHEDULE_FORMAT_EXAMPLES}.`,
    isWarning: true,
  }
}

export function describeRowRoute(agent: string, name: string): ComposerNote {
  const { owner, via } = routeAutomationOwner({ agent, name })
  if (!owner) return { text: 'No owner signal — will land in the grey System bucket.' }
  const words = {
    tag: 'via the Agent column',
    name: 'via the leading name token',
    keyword: 'via keyword match on the name',
    system: '',
  }
  return { text: `Will route to ${owner.name} ${words[via]}.` }
}
