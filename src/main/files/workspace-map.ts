import { join } from 'node:path'
import type {
  CleanupPlan,
  MappedEntry,
  MapSection,
  WorkspaceMapNode,
  WorkspaceMapSnapshot,
} from '../../shared/files/types.ts'
import { record, text, textList } from '../../shared/values.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { firstExisting, readJson, readText } from '../application/storage/files.ts'
import type { Workspaces } from '../workspaces/index.ts'
import type { createEntries, EntryReader } from './file-entries.ts'

const SECTIONS: MapSection[] = ['folders', 'files', 'workflows', 'logs', 'prompts']
const PROJECT_FOLDER = 'orrelin-mind/canon/projects/orrelin-os-kelvo'
const AUDIT_REPORT = 'AUTO-AUDIT-2026-05-27-kelvo-os-workspace-cleanup.md'
/** Begins the id of a connected folder's own node. */
export const WORKSPACE_NODE = 'workspace:'

interface MapSources {
  startup: Pick<StartUp, 'CORE_ROOT' | 'APPROVED_ROOTS'>
  workspaces: Pick<Workspaces, 'resolveMappedPath' | 'findWorkspace' | 'activeWorkspace'>
  entries: ReturnType<typeof createEntries>
}

/** The Core's curated map of the business: which folders and files belong to which node. */
export function createWorkspaceMap({ startup, workspaces, entries }: MapSources) {
  const inCore = (path: string) => join(startup.CORE_ROOT, path)
  const mapPath = firstExisting(
    inCore(`${PROJECT_FOLDER}/workspace-map.json`),
    inCore('orrelin-mind/runtime/kelvo/workspace-map.json'),
    inCore('kelvo/workspace-map.json'),
  )
  const reportPath = firstExisting(
    inCore(`orrelin-mind/archive/reports/ops/2026-05/${AUDIT_REPORT}`),
    inCore(`audits/${AUDIT_REPORT}`),
  )

  /** Only metadata is read, so the map may name paths outside the approved roots. */
  async function mappedEntry(
    item: unknown,
    why: (mapped: string) => string,
    reader: EntryReader,
  ): Promise<MappedEntry> {
    const mapped = text(item)
    const path = workspaces.resolveMappedPath(mapped)
    const entry = path
      ? await reader.safeEntry(path)
      : { ...EMPTY_ENTRY, rel: mapped, workspaceRel: mapped, name: mapped }
    return { ...entry, mapped, why: why(mapped) }
  }

  async function mapNode(
    id: string,
    node: unknown,
    reader: EntryReader,
  ): Promise<WorkspaceMapNode> {
    const stored = record(node)
    const section = (name: MapSection) => {
      const items: unknown[] = Array.isArray(stored[name]) ? stored[name] : []
      return Promise.all(
        items.map((item) =>
          mappedEntry(item, (mapped) => workspaceReason(stored, name, mapped), reader),
        ),
      )
    }
    return {
      id,
      label: text(stored.label) || id,
      summary: text(stored.summary),
      folders: await section('folders'),
      files: await section('files'),
      workflows: await section('workflows'),
      logs: await section('logs'),
      prompts: await section('prompts'),
      safeActions: textList(stored.safeActions),
    }
  }

  async function workspaceMapSnapshot(): Promise<WorkspaceMapSnapshot> {
    const map = record(readJson(mapPath))
    const reader = entries.reader()
    const nodes: [string, WorkspaceMapNode][] = []
    for (const [id, node] of Object.entries(record(map.nodes))) {
      nodes.push([id, await mapNode(id, node, reader)])
    }
    return {
      version: Number(map.version) || 0,
      generatedFor: text(map.generatedFor),
      notes: textList(map.notes),
      approvedRoots: [...startup.APPROVED_ROOTS],
      mapPath,
      nodes: Object.fromEntries(nodes),
    }
  }

  return {
    mapPath,
    workspaceMapSnapshot,

    /** The existing paths of a node; for a connected folder's node, that folder. */
    async nodeMappedPaths(nodeId: string): Promise<string[]> {
      if (nodeId.startsWith(WORKSPACE_NODE)) {
        const folder = workspaces.findWorkspace(nodeId.slice(WORKSPACE_NODE.length))?.path
        return folder ? [folder] : []
      }
      if (!nodeId) return []
      const nodes = record(record(readJson(mapPath)).nodes)
      if (!Object.hasOwn(nodes, nodeId)) {
        // Nodes of a folder's graph aren't in the map: they stand for something in that folder.
        const { path } = workspaces.activeWorkspace()
        return path ? [path] : []
      }
      const node = await mapNode(nodeId, nodes[nodeId], entries.reader())
      return SECTIONS.flatMap((section) => node[section])
        .filter((entry) => entry.exists)
        .map((entry) => entry.path)
    },

    /** Joins the map's folders with what the last audit of the Core proposed. Moves nothing. */
    async cleanupPlannerSnapshot(): Promise<CleanupPlan> {
      const { nodes } = await workspaceMapSnapshot()
      const report = readText(reportPath) ?? ''
      return {
        generatedAt: new Date().toISOString(),
        reportPath,
        mapPath,
        mappedFolders: Object.values(nodes).flatMap((node) =>
          node.folders.map((entry) => ({ nodeId: node.id, nodeLabel: node.label, ...entry })),
        ),
        unmappedTopLevel: parseCleanupSection(report, 'Unmapped Top-Level Areas'),
        staleAreas: parseCleanupSection(report, 'Stale Or Duplicate-Looking Areas'),
        proposedMoves: parseCleanupSection(report, 'Proposed Future Moves'),
        referenceSurfaces: parseCleanupSection(report, 'Path References To Scan Before Any Move'),
        reportAvailable: report !== '',
      }
    },
  }
}

const EMPTY_ENTRY = {
  path: '',
  type: 'file',
  depth: 0,
  updatedMs: 0,
  size: 0,
  exists: false,
} as const

function workspaceReason(
  node: Record<string, unknown>,
  section: MapSection,
  mapped: string,
): string {
  const label = text(node.label) || 'this node'
  if (node.summary) return `${label}: ${node.summary}`
  const reasons: Record<MapSection, string> = {
    folders: `${mapped} is a mapped workspace folder for ${label}.`,
    files: `${mapped} is an important file for ${label}.`,
    workflows: `${mapped} is an operational workflow for ${label}.`,
    logs: `${mapped} is runtime evidence for ${label}.`,
    prompts: `${mapped} is prompt or skill context for ${label}.`,
  }
  return reasons[section]
}

/** The list items below one second-level heading. */
function parseCleanupSection(report: string, heading: string): string[] {
  const opening = `## ${heading}\n`
  const start = report.indexOf(opening)
  if (start < 0) return []
  const [body = ''] = report.slice(start + opening.length).split('\n## ', 1)
  return body
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.startsWith('- '))
    .map((line) => line.slice(2))
}
