import { EMPTY_RUN_COUNTS, type RunCounts, type RunnerRun } from '../../shared/runner/types.ts'
import { followLines } from '../application/follow-lines.ts'
import { readRecordLine } from '../application/json-lines.ts'
import { readRun } from './records.ts'

const COUNTED = ['held', 'denied', 'error', 'skipped', 'ok', 'completed'] as const

/** Counts every run that was ever logged: an alarm must not end because others ran since. */
export function createRunCounter(): (file: string) => RunCounts {
  let counts = { ...EMPTY_RUN_COUNTS }
  const readOn = followLines({
    startAnew() {
      counts = { ...EMPTY_RUN_COUNTS }
    },
    take: (line) => countRun(counts, readRun(readRecordLine(line))),
  })
  return (file) => {
    readOn(file)
    return { ...counts }
  }
}

function countRun(counts: RunCounts, { status, resumedFrom, executed }: RunnerRun): void {
  counts.total += 1
  counts[COUNTED.find((word) => word === status) ?? 'other'] += 1
  if (status === 'completed' && resumedFrom) counts.approved += 1
  const hadEffect = executed.some((action) => action.armed && action.executed)
  if (hadEffect && !resumedFrom) counts.unauthorized += 1
}
