import { basename, join, relative } from 'node:path'
import type { EnginePayload, LogFileEntry } from '../../shared/operations/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { loadEngineModule } from '../application/engine-modules.ts'
import { listFiles, newestFiles } from '../engine/core/reading.ts'

const DELIVERABLES_KEPT = 40
const LOGS_KEPT = 40

/** Reads the whole Core synchronously for the most part: a task for the worker thread. */
export async function computeEnginePayload(
  engineFolder: string,
  coreRoot: string,
): Promise<EnginePayload> {
  const [{ collect }, { buildKelvoIndex }, { buildOpsCore }] = await Promise.all([
    loadEngineModule<typeof import('../engine/collect.ts')>(engineFolder, 'collect'),
    loadEngineModule<typeof import('../engine/index.ts')>(engineFolder, 'index'),
    loadEngineModule<typeof import('../engine/ops-core.ts')>(engineFolder, 'ops-core'),
  ])
  const model = await collect()
  const logs = readLogs(coreRoot)
  const index = buildKelvoIndex(model, { logs })
  const audit = buildOpsCore(model, index, { logs })
  const { health, freshness, decisions, priorities, runs } = model
  const { items, ...schedule } = model.schedule
  return {
    kelvo: { health, schedule, freshness, decisions, priorities, runs },
    ops: {
      summary: audit.summary,
      issues: audit.issues,
      systems: audit.systems,
      deliverables: audit.deliverables.slice(0, DELIVERABLES_KEPT),
      evidenceCounts: index.evidenceCounts,
    },
    automations: items,
    logs: logs.slice(0, LOGS_KEPT),
  }
}

/**
 * The newest of each job's logs, newest first. Those of one job differ by a date or another long
 * number; a short one may tell jobs apart.
 */
function readLogs(coreRoot: string): LogFileEntry[] {
  const files = listFiles(join(coreRoot, 'logs'), 2, ['node_modules', '.git'])
  const logs = files.filter((file) => /\.(?:log|txt|jsonl)$/i.test(file))
  const newest = new Map<string, LogFileEntry>()
  for (const { path, updatedMs, size } of newestFiles(logs, logs.length)) {
    const rel = visibleSigns(relative(coreRoot, path))
    const job = rel.replace(/\d{4,}(?:[-_.T]?\d+)*/g, '')
    if (newest.has(job)) continue
    newest.set(job, { path, rel, name: visibleSigns(basename(path)), updatedMs, size })
  }
  return [...newest.values()]
}
