import type { FileEntry, ItemMoved } from '../../shared/files/types.ts'
import { record, records, text } from '../../shared/values.ts'
import { entryAfterMove } from '../workbench/moved-entries.ts'
import { createStoredRecord } from '../workbench/stored-record.ts'

/** What the operator did in the docks beside the graph, by the node that was selected. */
export interface WorkbenchContextRecord {
  recentByNode: Record<string, RecentFileEntry[]>
  pinnedByNode: Record<string, RecentFileEntry[]>
  recentCommands: RecentCommand[]
}

export interface RecentFileEntry {
  path: string
  rel: string
  name: string
  type: 'file' | 'directory'
  ts: number
}

export interface RecentCommand {
  id: string
  label: string
  ts: number
}

const WORKBENCH_CONTEXT_KEY = 'kelvo-os:workbench-context:v1'
const WORKBENCH_RECENT_LIMIT = 8
const WORKBENCH_PIN_LIMIT = 12
const WORKBENCH_RECENT_COMMAND_LIMIT = 8

/** From whatever was stored: what can't be understood is left out, the rest stays. */
export function readWorkbenchContext(stored: unknown): WorkbenchContextRecord {
  const { recentByNode, pinnedByNode, recentCommands } = record(stored)
  return {
    recentByNode: readNodeLists(recentByNode),
    pinnedByNode: readNodeLists(pinnedByNode),
    recentCommands: records(recentCommands)
      .filter(({ id }) => text(id))
      .map(({ id, label, ts }) => ({ id: text(id), label: text(label), ts: Number(ts) || 0 })),
  }
}

export const storedContext = createStoredRecord(WORKBENCH_CONTEXT_KEY, readWorkbenchContext)

function readNodeLists(stored: unknown): Record<string, RecentFileEntry[]> {
  const lists = Object.entries(record(stored)).map(([nodeId, entries]) => [
    nodeId,
    records(entries)
      .filter(({ path }) => typeof path === 'string' && path)
      .map(readEntry),
  ])
  return Object.fromEntries(lists)
}

function readEntry({ path, rel, name, type, ts }: Record<string, unknown>): RecentFileEntry {
  return {
    path: text(path),
    rel: text(rel) || text(path),
    name: text(name) || text(path),
    type: type === 'directory' ? 'directory' : 'file',
    ts: Number(ts) || 0,
  }
}

/** The entries of a node. Its id may be any text, even one that every object has a property for. */
export function entriesOf<List>(byNode: Record<string, List[]>, nodeId: string): List[] {
  return Object.hasOwn(byNode, nodeId) ? byNode[nodeId]! : []
}

function isUsable(nodeId: string, { path }: RecentFileEntry): boolean {
  return nodeId !== '' && path !== ''
}

export function recordOpen(
  context: WorkbenchContextRecord,
  nodeId: string,
  entry: RecentFileEntry,
): WorkbenchContextRecord {
  if (!isUsable(nodeId, entry)) return context
  const others = entriesOf(context.recentByNode, nodeId).filter(({ path }) => path !== entry.path)
  const recent = [entry, ...others].slice(0, WORKBENCH_RECENT_LIMIT)
  return { ...context, recentByNode: { ...context.recentByNode, [nodeId]: recent } }
}

export function togglePin(
  context: WorkbenchContextRecord,
  nodeId: string,
  entry: RecentFileEntry,
): WorkbenchContextRecord {
  if (!isUsable(nodeId, entry)) return context
  const pinned = entriesOf(context.pinnedByNode, nodeId)
  const others = pinned.filter(({ path }) => path !== entry.path)
  const isPinned = others.length < pinned.length
  const next = isPinned ? others : [entry, ...pinned].slice(0, WORKBENCH_PIN_LIMIT)
  return { ...context, pinnedByNode: { ...context.pinnedByNode, [nodeId]: next } }
}

/** Lets opened and pinned entries follow a file or folder that was moved. */
export function followMove(
  context: WorkbenchContextRecord,
  move: ItemMoved,
): WorkbenchContextRecord {
  const follow = (byNode: Record<string, RecentFileEntry[]>) =>
    Object.fromEntries(
      Object.entries(byNode).map(([nodeId, entries]) => [
        nodeId,
        entries.map((entry) => entryAfterMove(entry, move)),
      ]),
    )
  return {
    ...context,
    recentByNode: follow(context.recentByNode),
    pinnedByNode: follow(context.pinnedByNode),
  }
}

export function recordCommand(
  context: WorkbenchContextRecord,
  command: RecentCommand,
): WorkbenchContextRecord {
  if (!command.id) return context
  const others = context.recentCommands.filter(({ id }) => id !== command.id)
  const recentCommands = [command, ...others].slice(0, WORKBENCH_RECENT_COMMAND_LIMIT)
  return { ...context, recentCommands }
}

export function makeRecentFileEntry(
  { path, rel, name, type }: Pick<FileEntry, 'path' | 'rel' | 'name'> & { type?: string },
  ts = Date.now(),
): RecentFileEntry {
  return { path, rel, name, type: type === 'directory' ? 'directory' : 'file', ts }
}

export function recentEntryToFolderEntry(
  entry: Pick<FileEntry, 'path' | 'rel' | 'name' | 'type'>,
): FileEntry {
  const { path, rel, name, type } = entry
  const unknown = { updatedMs: 0, size: 0, depth: 0, exists: true }
  return { path, rel, name, type, workspaceRel: rel, ...unknown }
}
