import type {
  AutomationDependencyIndex,
  EngineSnapshotModel,
  OpsCoreResult,
} from '../../shared/operations/model.ts'
import type { LogFileEntry } from '../../shared/operations/types.ts'
import { buildAudit } from './audit/build-audit.ts'
import { engineFrame } from './core/frame.ts'

const frame = engineFrame(import.meta.url)

/** Ranks what is wrong with the Core's automations and lists what they deliver. */
export function buildOpsCore(
  model: Pick<EngineSnapshotModel, 'schedule'>,
  index?: Pick<AutomationDependencyIndex, 'nodes'>,
  options?: { logs?: LogFileEntry[] },
): OpsCoreResult {
  return buildAudit(frame, model, index, options)
}
