import { basename, join, relative } from 'node:path'
import type { EnginePayload, LogFileEntry } from '../../shared/operations/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { engineModule } from '../application/core/engine-modules.ts'
import { rememberKeyFiles } from '../engine/collection/key-files.ts'
import { listFiles, newestFiles } from '../engine/core/reading.ts'

const DELIVERABLES_KEPT = 40
const LOGS_KEPT = 40
const AUTOMATIONS_KEPT = 120

/** Reads the whole Core synchronously for the most part: a task for the engine's process. */
export async function computeEnginePayload(
  engineFolder: string,
  coreRoot: string,
): Promise<EnginePayload> {
  const [{ collect }, { buildKelvoIndex }, { buildOpsCore }] = await Promise.all([
    engineModule<typeof import('../engine/collect.ts')>(engineFolder, 'collect'),
    engineModule<typeof import('../engine/index.ts')>(engineFolder, 'index'),
    engineModule<typeof import('../engine/ops-core.ts')>(engineFolder, 'ops-core'),
  ])
  const model = await collect()
  rememberKeyFiles(coreRoot, model.freshness)
  const logs = recentLogs(coreRoot)
  const newest = { logs: newestOfEachJob(logs) }
  const index = buildKelvoIndex(model, newest)
  const audit = buildOpsCore(model, index, newest)
  const { health, schedule, freshness, decisions, priorities, runs } = model
  return {
    kelvo: { health, schedule, freshness, decisions, priorities, runs },
    ops: {
      summary: audit.summary,
      issues: audit.issues,
      systems: audit.systems,
      deliverables: audit.deliverables.slice(0, DELIVERABLES_KEPT),
      evidenceCounts: index.evidenceCounts,
    },
    automations: schedule.items.slice(0, AUTOMATIONS_KEPT),
    logs: logs.slice(0, LOGS_KEPT),
  }
}

/** The newest first. */
function recentLogs(coreRoot: string): LogFileEntry[] {
  const files = listFiles(join(coreRoot, 'logs'), 2, ['node_modules', '.git'])
  const logs = files.filter((file) => /\.(?:log|txt|jsonl)$/i.test(file))
  return newestFiles(logs, logs.length).map(({ path, updatedMs, size }) => ({
    path,
    rel: visibleSigns(relative(coreRoot, path)),
    name: visibleSigns(basename(path)),
    updatedMs,
    size,
  }))
}

const DATE =
  /(?:19|20)\d\d([-_.]?)(?:0[1-9]|1[0-2])\1(?:0[1-9]|[12]\d|3[01])(?:[-_.T]?\d+)*|1\d{9,12}/g

/** The logs of one job differ by a date in their names; any other number may tell jobs apart. */
function newestOfEachJob(logs: LogFileEntry[]): LogFileEntry[] {
  const newest = new Map<string, LogFileEntry>()
  for (const log of logs) {
    const job = log.rel.replace(DATE, '')
    if (!newest.has(job)) newest.set(job, log)
  }
  return [...newest.values()]
}
