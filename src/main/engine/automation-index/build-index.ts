import type {
  AutomationDependencyIndex,
  AutomationIndexRecord,
  EngineSnapshotModel,
  IndexSkill,
} from '../../../shared/operations/model.ts'
import type { Confidence, LogFileEntry, ScheduleItem } from '../../../shared/operations/types.ts'
import { writtenPurposes } from '../../../shared/schedules/registry-table.ts'
import { readText } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { automationRegistryFile, readProjectRegistry } from '../core/project-registry.ts'
import { discoverArtifacts } from './artifacts.ts'
import { offeredGroups } from './groups.ts'
import { discoverJobFiles } from './job-files.ts'
import { describeAutomation, type IndexSources, indexLogs } from './record.ts'

export interface IndexOptions {
  skills?: IndexSkill[]
  logs?: LogFileEntry[]
  /** The id of a job's record, which else is made from the job's name. */
  automationNodeId?: (item: ScheduleItem) => string | undefined
}

export function buildIndex(
  frame: EngineFrame,
  model: Pick<EngineSnapshotModel, 'schedule' | 'generatedAtMs'>,
  { skills = [], logs = [], automationNodeId }: IndexOptions = {},
): AutomationDependencyIndex {
  const generatedAtMs = model.generatedAtMs || Date.now()
  const { groups } = readProjectRegistry(frame)
  const registryFile = automationRegistryFile(frame)
  const sources: IndexSources = {
    frame,
    now: generatedAtMs,
    registryFile,
    writtenPurposes: writtenPurposes(readText(registryFile)),
    groups,
    jobFiles: discoverJobFiles(frame),
    artifacts: discoverArtifacts(frame),
    skills,
    logs: indexLogs(logs),
  }
  const nodes = model.schedule.items.map((item) =>
    describeAutomation(sources, item, automationNodeId?.(item)),
  )
  return {
    generatedAtMs,
    groups: offeredGroups(groups),
    nodes,
    automationIndex: new Map(nodes.map((node) => [node.automationName, node])),
    fileToNodes: nodesByFile(nodes),
    evidenceCounts: {
      automations: nodes.length,
      plists: sources.jobFiles.length,
      artifacts: sources.artifacts.length,
      explicitFiles: countFiles(nodes, 'explicit'),
      inferredFiles: countFiles(nodes, 'inferred'),
      manualHints: nodes.flatMap((node) =>
        node.evidence.filter(({ confidence }) => confidence === 'manual'),
      ).length,
    },
  }
}

function nodesByFile(nodes: AutomationIndexRecord[]): Map<string, string[]> {
  const ids = new Map<string, string[]>()
  for (const node of nodes) {
    for (const { path } of node.relatedFiles) {
      const known = ids.get(path)
      if (known) known.push(node.id)
      else ids.set(path, [node.id])
    }
  }
  return ids
}

function countFiles(nodes: AutomationIndexRecord[], confidence: Confidence): number {
  return nodes.flatMap((node) => node.relatedFiles.filter((file) => file.confidence === confidence))
    .length
}
