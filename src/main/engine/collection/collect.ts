import type { EngineSnapshotModel } from '../../../shared/operations/model.ts'
import type { EngineHealth } from '../../../shared/operations/types.ts'
import type { EngineFrame } from '../core/frame.ts'
import { parseDecisionQueue, parsePriorities, readOutreach, recentHandoffs } from './documents.ts'
import { buildFreshness } from './freshness.ts'
import { describeMachine } from './machine.ts'
import { readHeartbeat } from './repositories.ts'
import { attachRuns, readRunEvents } from './runs.ts'
import { buildSchedule } from './schedule.ts'

/** Missing and malformed files give empty parts, never a failure. */
export async function collectModel(
  frame: EngineFrame,
  now = new Date(),
): Promise<EngineSnapshotModel> {
  const heartbeat = readHeartbeat(frame)
  const schedule = attachRuns(frame, buildSchedule(frame, now), readRunEvents(frame))
  const freshness = buildFreshness(frame, now)
  const stale = freshness.filter((row) => row.stale).length
  return {
    generatedAtMs: now.getTime(),
    tz: 'PT (machine-local)',
    workspaceRoot: frame.workspaceRoot,
    machine: describeMachine(frame),
    schedule,
    runs: { events: schedule.events },
    git: await heartbeat,
    freshness,
    priorities: parsePriorities(frame, now.getTime()),
    decisions: parseDecisionQueue(frame),
    campaigns: [
      readOutreach(frame, 'smartlead-summary.json', 'Smartlead'),
      readOutreach(frame, 'heyreach-summary.json', 'HeyReach'),
    ],
    handoffs: recentHandoffs(frame, now.getTime(), 3),
    health: { stale, score: score(stale) },
  }
}

function score(stale: number): EngineHealth['score'] {
  if (stale === 0) return 'healthy'
  return stale < 3 ? 'attention' : 'degraded'
}
