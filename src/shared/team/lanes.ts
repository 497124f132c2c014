import { taskQueueLane } from '../tasks/queue-lanes.ts'
import type { TaskRecord } from '../tasks/types.ts'

/** The most pressing lane first. Every unfinished task is in exactly one. */
export const TEAM_LANES = ['missed', 'today', 'blocked', 'upcoming', 'unscheduled'] as const
export type TeamLane = (typeof TEAM_LANES)[number]
export type LaneCounts = Record<TeamLane, number>

export function teamTaskLane(task: Pick<TaskRecord, 'status' | 'due'>, todayKey: string): TeamLane {
  const lane = taskQueueLane(task, todayKey)
  return lane === 'overdue' ? 'missed' : lane
}

export function countLanes(lanes: Iterable<TeamLane>): LaneCounts {
  const counts = { missed: 0, today: 0, blocked: 0, upcoming: 0, unscheduled: 0 }
  for (const lane of lanes) counts[lane] += 1
  return counts
}
