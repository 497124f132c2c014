import { type Dirent, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { AgentFolderIndex } from '../../../shared/constellation/document-types.ts'
import type { IndexItem, InspectorIndex } from '../../../shared/constellation/model-types.ts'
import { looksLikeCore } from '../../application/core/resolve-core.ts'
import { isFolder, readFolder } from '../../application/storage/files.ts'
import { AGENTS, ownerFor } from './agents.ts'
import { pretty } from './labels.ts'

const SKIP_ENTRIES = new Set([
  'node_modules',
  'dist',
  'build',
  'out',
  'coverage',
  '.git',
  '.DS_Store',
])
/** What agents keep for themselves in their folders. */
const SKIP_AGENT_FILES = new Set(['activity.log', 'config.json', '.gitkeep'])

/** What a folder holds for one agent. */
export interface AgentContents {
  items: IndexItem[]
  index: InspectorIndex | null
  /** The agent's own folder, where agents have one. */
  folder?: string
}

/** Reads the folder once. Throws when it can't be listed. */
export function readContents(folder: string): (agentId: string) => AgentContents {
  const isPerAgent = hasAgentFolders(folder)
  // What lies at the top of a Core, such as its package.json, is no agent's.
  if (isPerAgent && looksLikeCore(folder)) return (agentId) => readAgentFolder(folder, agentId, [])
  const shares = shareOutEntries(folder, isPerAgent ? ['agents'] : [])
  return (agentId) => {
    const share = shares.get(agentId) ?? []
    if (isPerAgent) return readAgentFolder(folder, agentId, share)
    return { items: share, index: share.length > 0 ? indexOf('items', 'Items', share) : null }
  }
}

/** Whether at least half of the agents have a folder of their own here: the graph then shows these. */
function hasAgentFolders(folder: string): boolean {
  const present = AGENTS.filter(({ id }) => isFolder(join(folder, 'agents', id)))
  return present.length >= AGENTS.length / 2
}

/** Gives each entry at the top of the folder to the agent that claims its name. */
function shareOutEntries(folder: string, shownElsewhere: string[]): Map<string, IndexItem[]> {
  const shares = new Map<string, IndexItem[]>()
  const entries = readdirSync(folder, { withFileTypes: true })
  for (const entry of inOrder(entries.filter(({ name }) => !SKIP_ENTRIES.has(name)))) {
    if (!pretty(entry.name) || shownElsewhere.includes(entry.name)) continue
    const owner = ownerFor(entry.name)
    const share = shares.get(owner) ?? []
    shares.set(owner, share)
    share.push(describe(folder, entry, entry.name))
  }
  return shares
}

function readAgentFolder(root: string, agentId: string, share: IndexItem[]): AgentContents {
  const rel = `agents/${agentId}`
  const own = listEntries(root, rel).filter(({ abs }) => pretty(basename(abs)))
  return {
    items: [...own, ...share],
    index: indexAgentFolder(root, rel, share),
    folder: join(root, rel),
  }
}

function indexAgentFolder(root: string, rel: string, items: IndexItem[]): AgentFolderIndex {
  const workflows = listEntries(root, `${rel}/automations`).filter(
    ({ label }) => label.toLowerCase() !== 'readme',
  )
  const skills = listEntries(root, `${rel}/skills`)
  const clients = listEntries(root, `${rel}/clients`)
  return {
    groups: [
      { key: 'workflows', label: 'Workflows', items: workflows },
      { key: 'skills', label: 'Skills', items: skills },
      { key: 'clients', label: 'Clients', items: clients },
      ...(items.length > 0 ? [{ key: 'items', label: 'Items', items }] : []),
    ],
    total: workflows.length + skills.length + clients.length + items.length,
    workflows,
    skills,
    clients,
    counts: { workflows: workflows.length, skills: skills.length, clients: clients.length },
  }
}

/** Null for what isn't a folder or can't be read. */
export function indexFolderShallow(folder: string): InspectorIndex | null {
  try {
    const entries = readdirSync(folder, { withFileTypes: true })
    const items = inOrder(entries.filter(isShownInside)).map((entry) => describe(folder, entry))
    return indexOf('contents', 'Contents', items)
  } catch {
    return null
  }
}

function indexOf(key: string, label: string, items: IndexItem[]): InspectorIndex {
  return { groups: [{ key, label, items }], total: items.length }
}

/** The entries of a folder below `root`; none when it can't be read. */
function listEntries(root: string, rel: string): IndexItem[] {
  const folder = join(root, rel)
  return inOrder(readFolder(folder).filter(isShownInside)).map((entry) =>
    describe(folder, entry, `${rel}/${entry.name}`),
  )
}

const isShownInside = ({ name }: Dirent) => !SKIP_ENTRIES.has(name) && !SKIP_AGENT_FILES.has(name)

function describe(folder: string, entry: Dirent, raw?: string): IndexItem {
  return {
    label: pretty(entry.name) || entry.name,
    dir: entry.isDirectory(),
    ...(raw && { raw }),
    abs: join(folder, entry.name),
  }
}

const { compare } = new Intl.Collator()

/** Folders first. A link counts as a file, whatever it leads to. */
function inOrder(entries: Dirent[]): Dirent[] {
  return entries.sort(
    (a, b) => Number(b.isDirectory()) - Number(a.isDirectory()) || compare(a.name, b.name),
  )
}
