import type { EngineSnapshotModel } from '../../shared/operations/model.ts'
import { createCollector } from './collection/collect.ts'
import { type PullResult, pullRepositories } from './collection/repositories.ts'
import { engineFrame } from './core/frame.ts'
import { isRunAsScript } from './core/run-as-script.ts'

export { classifySchedule as scheduleToCron } from '../../shared/schedules/classify.ts'
export { nextCronFire as cronNext } from '../../shared/schedules/cron.ts'
export { parseAutomations } from '../../shared/schedules/registry-table.ts'

const frame = engineFrame(import.meta.url)
const collectNow = createCollector(frame)

/** Reads the Core and the repositories beside it. */
export function collect(): Promise<EngineSnapshotModel> {
  return collectNow()
}

export function pullRepos(): Promise<PullResult[]> {
  return pullRepositories(frame)
}

if (isRunAsScript(import.meta.url)) {
  process.stdout.write(`${JSON.stringify(await collect(), null, 2)}\n`)
}
