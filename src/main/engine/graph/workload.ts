import { relative } from 'node:path'
import type { EngineSnapshotModel, OpsCoreResult } from '../../../shared/operations/model.ts'
import type { OpsIssue, ScheduleItem } from '../../../shared/operations/types.ts'
import { buildAudit } from '../audit/build-audit.ts'
import { buildIndex } from '../automation-index/build-index.ts'
import type { EngineFrame } from '../core/frame.ts'
import { discoverGraphSkills, type GraphSkill } from './skills.ts'
import { type Subbucket, subbucketForAutomation, subbucketForSkill } from './subbuckets.ts'

/** What belongs to one group. */
export interface SubbucketStats {
  automations: ScheduleItem[]
  issues: OpsIssue[]
  skills: GraphSkill[]
  /** Absolute paths. */
  files: Set<string>
}

interface Workload {
  stats: Map<Subbucket, SubbucketStats>
  clientAutomations: number
  criticalIssues: number
}

/** Gives every automation and every skill of the Core to one group. */
export function shareOutWork(
  frame: EngineFrame,
  subbuckets: readonly Subbucket[],
  model: EngineSnapshotModel,
): Workload {
  const stats = new Map(
    subbuckets.map((subbucket): [Subbucket, SubbucketStats] => [
      subbucket,
      { automations: [], issues: [], skills: [], files: new Set() },
    ]),
  )
  const { filesOf, issuesOf, audit } = buildOsSnapshot(frame, model)
  for (const item of model.schedule.items) {
    const group = stats.get(subbucketForAutomation(subbuckets, item))!
    group.automations.push(item)
    group.issues.push(...issuesOf(item.name))
    for (const path of filesOf(item.name)) group.files.add(path)
  }
  for (const skill of discoverGraphSkills(frame)) {
    stats.get(subbucketForSkill(subbuckets, skill))!.skills.push(skill)
  }
  return {
    stats,
    clientAutomations: audit?.clients.reduce((sum, card) => sum + card.automationCount, 0) ?? 0,
    criticalIssues: audit?.summary.critical ?? 0,
  }
}

interface OsView {
  filesOf(automation: string): string[]
  issuesOf(automation: string): OpsIssue[]
  audit: OpsCoreResult | null
}

/** A Core that the index or the audit can't read is drawn without them. */
function buildOsSnapshot(frame: EngineFrame, model: EngineSnapshotModel): OsView {
  try {
    const { automationIndex, nodes } = buildIndex(frame, model)
    const audit = buildAudit(frame, model, { nodes }, { logs: [] })
    return {
      filesOf: (name) => automationIndex.get(name)?.relatedFiles.map(({ path }) => path) ?? [],
      issuesOf: (name) => audit.issues.filter(({ automation }) => automation === name),
      audit,
    }
  } catch {
    return { filesOf: () => [], issuesOf: () => [], audit: null }
  }
}

/** A file beside the Core reads relative to the folder that holds both. */
export function shownPath({ coreRoot }: EngineFrame, path: string): string {
  return relative(coreRoot, path).replace(/^\.\.[\\/]/, '')
}
