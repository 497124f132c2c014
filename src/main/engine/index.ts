/*
 * Binds the dependency index and the path lookup to one frame, which is worked out once from this
 * module's own URL when it loads, so that callers pass only a model or a reference.
 */
import type {
  AutomationDependencyIndex,
  EngineSnapshotModel,
} from '../../shared/operations/model.ts'
import { buildIndex, type IndexOptions } from './automation-index/build-index.ts'
import { resolveReference } from './automation-index/references.ts'
import { engineFrame } from './core/frame.ts'

export { extractPathRefs } from './automation-index/references.ts'

/**
 * Moving this module to another folder changes the URL that the frame starts from.
 */
const frame = engineFrame(import.meta.url)

/** Which files each automation touches, and why the engine believes so. */
export function buildKelvoIndex(
  model: Pick<EngineSnapshotModel, 'schedule' | 'generatedAtMs'>,
  options?: IndexOptions,
): AutomationDependencyIndex {
  return buildIndex(frame, model, options)
}

export function resolveWorkspacePath(reference: string): string | null {
  return resolveReference(frame, reference)
}
