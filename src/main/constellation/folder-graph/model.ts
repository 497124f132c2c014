import { basename, join } from 'node:path'
import type {
  FolderMeta,
  FolderNode,
  GraphViewMode,
} from '../../../shared/constellation/document-types.ts'
import type {
  ConstellationLink,
  ConstellationModel,
  IndexItem,
} from '../../../shared/constellation/model-types.ts'
import { spacePath } from '../../../shared/constellation/spaces.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import { isFolder } from '../../application/storage/files.ts'
import { rounded } from '../../engine/graph/rounded.ts'
import { AGENTS, type GraphAgent } from './agents.ts'
import { type AgentContents, indexFolderShallow, readContents } from './contents.ts'

export type FolderGraph = ConstellationModel<FolderNode, FolderMeta>

export const NO_FOLDER = 'Workspace folder does not exist or is not a directory'

const RING = 360
/** Neighbouring satellites stand at different distances, so that their captions stay apart. */
const SAT_BASE_R = 112
const SAT_STAGGER = 30
const SAT_FAN = 1
const MAX_SATS = 5
const MIN_SATS = 3

const CORE_COLOR = '#bfe6ff'
const MIND_LANES = ['canon', 'vault', 'index', 'runtime']
const MIND_R = 78
const MIND_STEP = 0.28

/** The Mind in the middle, its agents around it, and with each what the folder holds for it. */
export function buildAgentGraph(
  folder: string,
  { viewMode = 'spaces' }: { viewMode?: GraphViewMode } = {},
): FolderGraph {
  if (!isFolder(folder)) throw new Error(NO_FOLDER)
  const contentsOf = readContents(folder)
  const root: FolderNode = {
    id: 'root',
    label: 'Orrelin Mind',
    subLabel: visibleSigns(basename(folder)) || 'Workspace',
    type: 'root',
    color: CORE_COLOR,
    val: 14,
    x: 0,
    y: 0,
    layoutLocked: true,
    phase: 0,
  }
  const branches = [
    ...mindLanes(folder),
    ...AGENTS.flatMap((agent, index) => {
      const contents = contentsOf(agent.id)
      return agentBranch(agent, index, contents, chooseSpaces(folder, agent, contents), viewMode)
    }),
  ]
  const nodes = [root, ...branches.map(({ node }) => node)]
  return {
    nodes,
    links: branches.map(({ node, source }): ConstellationLink => {
      const kind = node.type === 'bucket' ? 'bucket' : 'subbucket'
      return { source, target: node.id, kind, standby: true }
    }),
    meta: { generatedAtMs: Date.now(), counts: { agents: AGENTS.length, nodes: nodes.length } },
  }
}

interface Branch {
  node: FolderNode
  /** The id of the node to which this one is linked. */
  source: string
}

/** A missing lane leaves its place empty. */
function mindLanes(folder: string): Branch[] {
  return MIND_LANES.flatMap((lane, index) => {
    const path = join(folder, 'orrelin-mind', lane)
    if (!isFolder(path)) return []
    const node: FolderNode = {
      id: `mind:${lane}`,
      label: lane.charAt(0).toUpperCase() + lane.slice(1),
      type: 'subbucket',
      bucket: 'mind',
      color: CORE_COLOR,
      val: 5.5,
      ...around({ x: 0, y: 0 }, MIND_R, -Math.PI / 2 + (index - 1.5) * MIND_STEP),
      layoutLocked: true,
      pulsing: true,
      phase: phaseFor(index + 1),
      entryType: 'directory',
      path,
      index: indexFolderShallow(path),
    }
    return [{ node, source: 'root' }]
  })
}

function agentBranch(
  agent: GraphAgent,
  position: number,
  contents: AgentContents,
  spaces: Space[],
  viewMode: GraphViewMode,
): Branch[] {
  const { id, name, role, bucket, color } = agent
  const angle = -Math.PI / 2 + (position * Math.PI) / 4
  const place = around({ x: 0, y: 0 }, RING, angle)
  const [label, subLabel] = viewMode === 'agents' ? [name, role] : [role, name]
  const node: FolderNode = {
    id: `agent:${id}`,
    label,
    subLabel,
    spaceLabel: role,
    agentLabel: name,
    type: 'bucket',
    bucket,
    agentId: id,
    color,
    val: 9.5,
    ...place,
    layoutLocked: true,
    pulsing: true,
    phase: phaseFor(position),
    ...(contents.folder && { entryType: 'directory' }),
    path: contents.folder ?? '',
    index: contents.index,
  }
  const satellites = spaces.map((space, index): Branch => {
    const spread = spaces.length > 1 ? (index / (spaces.length - 1) - 0.5) * SAT_FAN : 0
    const distance = SAT_BASE_R + (index % 2) * SAT_STAGGER
    const satellite: FolderNode = {
      id: `sat:${id}:${index}`,
      label: space.label,
      type: 'subbucket',
      bucket,
      color,
      val: 5,
      ...around(place, distance, angle + spread),
      layoutLocked: true,
      pulsing: true,
      phase: phaseFor(position * 7 + index + 1),
      entryType: space.dir ? 'directory' : 'file',
      path: space.abs,
    }
    return { node: satellite, source: node.id }
  })
  return [{ node, source: 'root' }, ...satellites]
}

type Space = Pick<IndexItem, 'label' | 'dir' | 'abs'>

/** An agent's satellites: what the folder holds, each name once, and suggestions if that is little. */
function chooseSpaces(folder: string, agent: GraphAgent, { items }: AgentContents): Space[] {
  const chosen = new Map<string, Space>()
  const add = (space: Space) => {
    const key = space.label.toLowerCase()
    const isKnown = space.abs && [...chosen.values()].some(({ abs }) => abs === space.abs)
    if (!isKnown && !chosen.has(key)) chosen.set(key, space)
  }
  for (const item of items) if (chosen.size < MAX_SATS) add(item)
  for (const label of agent.areas) if (chosen.size < MIN_SATS) add(suggestion(folder, agent, label))
  return [...chosen.values()]
}

/** A suggested space, which can be opened as soon as the operator has made its folder. */
function suggestion(folder: string, { id }: GraphAgent, label: string): Space {
  const abs = join(folder, spacePath({ agentId: id, label }))
  return isFolder(abs) ? { label, dir: true, abs } : { label, dir: false, abs: '' }
}

function around(center: { x: number; y: number }, distance: number, angle: number) {
  return {
    x: rounded(center.x + distance * Math.cos(angle), 1),
    y: rounded(center.y + distance * Math.sin(angle), 1),
  }
}

/** Where a node begins its movement, so that neighbours don't move in step. */
function phaseFor(index: number): number {
  return rounded((index * 1.39) % 6.283, 3)
}
