import { formatRelativeAge } from '../../widgets/formatters.ts'
import { countStatuses } from './filters.ts'
import { formatFireDateTime, formatNextFireTime } from './fire-times.ts'
import type { MonitorTimes } from './monitor-view.ts'
import type { AutomationRow } from './rows.ts'
import { type Acks, isFailureAcknowledged, newFailures } from './seen-failures.ts'

/** The state of all jobs as plain text, for a chat or a mail. */
export function writeHealthDigest(
  rows: readonly AutomationRow[],
  { lateEntries, lateRows, nextUp }: MonitorTimes,
  acks: Acks,
  now: number,
): string {
  const counts = countStatuses(rows)
  const newCount = newFailures(rows, acks).length
  const isPartlySeen = counts.failed > 0 && newCount !== counts.failed
  const totals = [
    `${rows.length} rows: ${counts.active} active`,
    `${counts.manual} manual`,
    `${counts.failed} failed${isPartlySeen ? ` (${newCount} new)` : ''}`,
    `${counts.unscheduled} unparsed`,
    counts.draft > 0 && `${counts.draft} drafts`,
    lateRows.length > 0 && `${lateRows.length} late`,
  ]
  const failed = rows.filter(({ status }) => status === 'failed')
  return [
    `Automations digest — ${new Date(now).toLocaleString()}`,
    totals.filter(Boolean).join(' · '),
    ...section('Failed:', failed, (row) => {
      const { lastRun } = row
      const exit = typeof lastRun?.rc === 'number' ? `exit ${lastRun.rc}` : 'failed'
      const age = lastRun ? `, ${formatRelativeAge(lastRun.ts, now)}` : ''
      return `(${exit}${age})${isFailureAcknowledged(acks, row) ? ' [seen]' : ''}`
    }),
    ...section('Late:', lateRows, (row) => {
      return `(expected ${formatFireDateTime(lateEntries.get(row.id)?.dueMs)})`
    }),
    ...section('Next hour:', nextUp, (row) => {
      return `at ${formatNextFireTime(row.nextFireMs, row.status)}`
    }),
  ].join('\n')
}

function section(
  title: string,
  rows: readonly AutomationRow[],
  describe: (row: AutomationRow) => string,
): string[] {
  if (rows.length === 0) return []
  return [title, ...rows.map((row) => `  - ${row.displayName} ${describe(row)}`)]
}
