import type { FileEntry, WorkspaceMapNode } from '../../../shared/files/types.ts'
import type { PathOf } from '../../workbench/shown-path.ts'
import type { WorkbenchTab } from '../docks/dock-tabs.ts'
import {
  type RecentCommand,
  type RecentFileEntry,
  recentEntryToFolderEntry,
} from '../workbench-context.ts'
import { rankMatches } from './fuzzy-match.ts'

export interface PaletteItem {
  key: string
  group: keyof typeof PALETTE_GROUP_WEIGHTS
  title: string
  subtitle: string
  haystack: string
  weight: number
  run: () => void | Promise<void>
}

/** Hundredths of these are added to a score: they settle only what is nearly equal. */
const PALETTE_GROUP_WEIGHTS = { selection: 500, command: 400, pinned: 300, recent: 200, path: 100 }
const LIMIT_BEFORE_TYPING = 40
const RESULT_LIMIT = 24

/** What the right dock shows, as far as commands can act on it. */
export type PaletteSelection =
  { kind: 'node'; node: WorkspaceMapNode } | { kind: 'file' | 'folder'; entry: FileEntry }

export interface PaletteSources {
  node: WorkspaceMapNode | null
  selection: PaletteSelection | null
  recentCommands: readonly RecentCommand[]
  recent: readonly RecentFileEntry[]
  pinned: readonly RecentFileEntry[]
  hits: readonly FileEntry[]
  pathOf: PathOf
}

export interface PaletteActions {
  onOpenEntry: (entry: FileEntry) => Promise<void>
  onOpenNode: (node: WorkspaceMapNode) => void
  onOpenTerminal: (folder?: string) => void
  onOpenReferences: (entry: FileEntry) => void
  onReveal: (path: string) => Promise<unknown>
  onRunSafeCommand: (id: string) => Promise<void>
  onOpenCleanup: () => void
}

export function selectionOfTab(tab: WorkbenchTab | null): PaletteSelection | null {
  switch (tab?.type) {
    case 'file': {
      const entry = recentEntryToFolderEntry({ ...tab, type: 'file' })
      return { kind: 'file', entry }
    }
    case 'folder':
      return { kind: 'folder', entry: tab.root }
    case 'node':
      return { kind: 'node', node: tab.node }
    case 'references':
      return { kind: tab.target.type === 'directory' ? 'folder' : 'file', entry: tab.target }
    default:
      return null
  }
}

/** Everything the palette can do right now, in the order that holds among equals. */
export function paletteItems(
  query: string,
  sources: PaletteSources,
  actions: PaletteActions,
): PaletteItem[] {
  const { pinned, recent, hits } = sources
  const selection = selectionItems(sources.selection, sources.pathOf, actions)
  const commands = commandItems(sources.node, sources.pathOf, actions)
  const remembered = [
    ...pinned.map((entry) => rememberedItem('pinned', entry, sources.pathOf, actions)),
    ...recent.map((entry) => rememberedItem('recent', entry, sources.pathOf, actions)),
  ]
  const wanted = query.trim()
  if (!wanted) {
    const ordered = recentFirst(commands, sources.recentCommands)
    return [...selection, ...ordered, ...remembered].slice(0, LIMIT_BEFORE_TYPING)
  }
  const paths = hits.map((hit) => pathItem(hit, sources.pathOf, actions))
  return rankMatches(wanted, [...selection, ...commands, ...remembered, ...paths], RESULT_LIMIT)
}

type ItemParts = Pick<PaletteItem, 'key' | 'title' | 'subtitle' | 'run'> & { haystack?: string }

function item(group: PaletteItem['group'], parts: ItemParts): PaletteItem {
  const haystack = parts.haystack ?? parts.title.replace(': ', ' ').toLowerCase()
  return { ...parts, group, haystack, weight: PALETTE_GROUP_WEIGHTS[group] / 100 }
}

function selectionItems(
  selection: PaletteSelection | null,
  pathOf: PathOf,
  actions: PaletteActions,
): PaletteItem[] {
  if (!selection) return []
  const make = (key: string, title: string, run: PaletteItem['run']) =>
    item('selection', { key, title, subtitle: 'selection', run })
  const references = (entry: FileEntry) =>
    make('sel-references', `Search references: ${pathOf(entry)}`, () =>
      actions.onOpenReferences(entry),
    )
  const terminal = (entry: FileEntry) =>
    make('sel-terminal', `Open terminal here: ${pathOf(entry)}`, () =>
      actions.onOpenTerminal(entry.path),
    )
  if (selection.kind === 'node') {
    const { node } = selection
    const [entry, folder] = [firstEntry(node), firstFolder(node)]
    return [
      make('sel-open-node', `Open node tab: ${node.label}`, () => actions.onOpenNode(node)),
      ...(entry ? [references(entry)] : []),
      ...(folder ? [terminal(folder)] : []),
    ]
  }
  const { entry } = selection
  return [
    references(entry),
    make('sel-reveal', `Reveal in Finder: ${pathOf(entry)}`, async () => {
      await actions.onReveal(entry.path)
    }),
    terminal(entry),
  ]
}

function commandItems(
  node: WorkspaceMapNode | null,
  pathOf: PathOf,
  actions: PaletteActions,
): PaletteItem[] {
  const [entry, folder] = [firstEntry(node), firstFolder(node)]
  const place = folder && pathOf(folder)
  const safe = (key: string, title: string, extra = '') =>
    item('command', {
      key,
      title,
      subtitle: 'safe command',
      haystack: `${title.toLowerCase()}${extra}`,
      run: () => actions.onRunSafeCommand(key),
    })
  return [
    item('command', {
      key: 'open-node',
      title: `Open node tab: ${node?.label ?? 'root'}`,
      subtitle: 'node',
      run: () => (node ? actions.onOpenNode(node) : undefined),
    }),
    item('command', {
      key: 'open-folder',
      title: `Open folder tab: ${place ?? 'selected node'}`,
      subtitle: 'folder',
      haystack: `open folder tab ${place ?? ''}`,
      run: () => (folder ? actions.onOpenEntry(folder) : undefined),
    }),
    item('command', {
      key: 'terminal',
      title: `Start terminal here: ${place ?? 'workspace'}`,
      subtitle: 'terminal',
      run: () => actions.onOpenTerminal(folder?.path),
    }),
    item('command', {
      key: 'references',
      title: `Search references: ${node?.label ?? 'node'}`,
      subtitle: 'references',
      run: () => (entry ? actions.onOpenReferences(entry) : undefined),
    }),
    safe('branchStatus', 'Run branch status'),
    safe('npmTest', 'Run Orrelin OS smoke test', ' npm'),
    safe('kelvoBuild', 'Run Orrelin OS build check', ' npm'),
    item('command', {
      key: 'cleanup',
      title: 'Open cleanup planner',
      subtitle: 'view',
      run: actions.onOpenCleanup,
    }),
  ]
}

/** The newest first; what wasn't used lately keeps its order. */
function recentFirst(
  commands: readonly PaletteItem[],
  recent: readonly RecentCommand[],
): PaletteItem[] {
  const used = recent.flatMap(({ id }) => commands.find(({ key }) => key === id) ?? [])
  return [...used, ...commands.filter((command) => !used.includes(command))]
}

function rememberedItem(
  group: 'pinned' | 'recent',
  entry: RecentFileEntry,
  pathOf: PathOf,
  { onOpenEntry }: PaletteActions,
): PaletteItem {
  const { path, name, type } = entry
  const place = pathOf(entry)
  return item(group, {
    key: `${group}:${path}`,
    title: `Open ${type === 'directory' ? 'folder' : 'file'}: ${name}`,
    subtitle: `${group} · ${place}`,
    haystack: `${name} ${place}`,
    run: () => onOpenEntry(recentEntryToFolderEntry(entry)),
  })
}

function pathItem(entry: FileEntry, pathOf: PathOf, { onOpenEntry }: PaletteActions): PaletteItem {
  const { path, name, type } = entry
  const place = pathOf(entry)
  return item('path', {
    key: `path:${path}`,
    title: `Open ${type === 'directory' ? 'folder tab' : 'file'}: ${name}`,
    subtitle: place,
    haystack: `${name} ${place}`,
    run: () => onOpenEntry(entry),
  })
}

const exists = ({ exists: isThere }: FileEntry) => isThere

const firstFolder = (node: WorkspaceMapNode | null) => node?.folders.find(exists)

function firstEntry(node: WorkspaceMapNode | null): FileEntry | undefined {
  if (!node) return undefined
  const { files, folders, workflows, logs, prompts } = node
  return [files, folders, workflows, logs, prompts].flat().find(exists)
}
