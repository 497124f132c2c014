import { EMPTY_RUN_COUNTS, type RunCounts, type RunnerRun } from '../../shared/runner/types.ts'

const COUNTED = ['held', 'denied', 'error', 'skipped', 'ok', 'completed'] as const

/** Counts the runs that are shown: whoever reads of an alarm finds the run that raised it. */
export function summarizeRunnerRuns(runs: readonly RunnerRun[]): RunCounts {
  const counts = { ...EMPTY_RUN_COUNTS }
  for (const run of runs) {
    const { status, resumedFrom } = run
    counts.total += 1
    counts[COUNTED.find((word) => word === status) ?? 'other'] += 1
    if (status === 'completed' && resumedFrom) counts.approved += 1
    if (isUnauthorized(run)) counts.unauthorized += 1
  }
  return counts
}

/** Whether a run had a real effect outside that no human approved. */
export function isUnauthorized({ executed, resumedFrom }: RunnerRun): boolean {
  return !resumedFrom && executed.some((action) => action.armed && action.executed)
}
