import { EMPTY_RUN_COUNTS, type RunCounts, type RunnerRun } from '../../shared/runner/types.ts'

const COUNTED = ['held', 'denied', 'error', 'skipped', 'ok', 'completed'] as const

/** Of the runs that are shown: whoever reads of an alarm finds the run that raised it. */
export function summarizeRunnerRuns(runs: readonly RunnerRun[]): RunCounts {
  const counts = { ...EMPTY_RUN_COUNTS }
  for (const { status, resumedFrom, executed } of runs) {
    counts.total += 1
    counts[COUNTED.find((word) => word === status) ?? 'other'] += 1
    if (status === 'completed' && resumedFrom) counts.approved += 1
    const hadEffect = executed.some((action) => action.armed && action.executed)
    if (hadEffect && !resumedFrom) counts.unauthorized += 1
  }
  return counts
}
