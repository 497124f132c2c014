import type { EngineSnapshotModel } from '../../../shared/operations/model.ts'
import type { EngineHealth, ScheduleSummary } from '../../../shared/operations/types.ts'
import type { EngineFrame } from '../core/frame.ts'
import { parseDecisionQueue, parsePriorities, readOutreach, recentHandoffs } from './documents.ts'
import { buildFreshness } from './freshness.ts'
import { machineInfo } from './machine.ts'
import { readHeartbeat } from './repositories.ts'
import { createRunReader } from './runs.ts'
import { buildSchedule } from './schedule.ts'

/** Each collector remembers what it has read of the Core's run feed, and reads only what is new. */
export function createCollector(frame: EngineFrame) {
  const attachRuns = createRunReader(frame)
  return (now = new Date()) => collectModel(frame, attachRuns(buildSchedule(frame, now), now), now)
}

/** Missing and malformed files give empty parts, never a failure. */
async function collectModel(
  frame: EngineFrame,
  schedule: ScheduleSummary,
  now: Date,
): Promise<EngineSnapshotModel> {
  const heartbeat = readHeartbeat(frame)
  const freshness = buildFreshness(frame, now)
  const stale = freshness.filter((row) => row.stale).length
  return {
    generatedAtMs: now.getTime(),
    tz: 'PT (machine-local)',
    workspaceRoot: frame.workspaceRoot,
    machine: machineInfo(frame),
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
