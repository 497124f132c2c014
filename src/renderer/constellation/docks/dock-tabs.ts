import { lastPathSegment } from '../../../shared/constellation/paths.ts'
import type {
  FileEntry,
  ImageFileRead,
  ItemMoved,
  WorkspaceMapNode,
} from '../../../shared/files/types.ts'
import { entryAfterMove } from '../../workbench/moved-entries.ts'

export const DOCK_POSITIONS = ['right', 'bottom'] as const
export type DockPosition = (typeof DOCK_POSITIONS)[number]

/** A tab of a dock beside the graph, not of the page's docks around the whole screen. */
export type WorkbenchTab = { id: string; title: string } & (
  | {
      type: 'file'
      path: string
      name: string
      rel: string
      /** A new value asks the pane to read the file again; unsaved edits outlive that. */
      reloadToken: number
    }
  | { type: 'image'; image: ImageFileRead }
  | { type: 'folder'; root: FileEntry }
  | { type: 'node'; node: WorkspaceMapNode }
  | { type: 'references'; target: FileEntry }
  | { type: 'terminal'; cwd?: string; initialCommand?: string }
)

export interface WorkbenchDockState {
  tabs: readonly WorkbenchTab[]
  activeTab: string | null
  layout: 'tabs' | 'tile'
  hidden: boolean
  /** The dock's size, in per cent of the screen's width or height. */
  pct: number
}

export function emptyDock(pct: number): WorkbenchDockState {
  return { tabs: [], activeTab: null, layout: 'tabs', hidden: false, pct }
}

export const isDockShown = ({ tabs, hidden }: WorkbenchDockState) => tabs.length > 0 && !hidden

export const activeTabOf = ({ tabs, activeTab }: WorkbenchDockState) =>
  tabs.find(({ id }) => id === activeTab) ?? null

export const isTerminalTab = ({ type }: Pick<WorkbenchTab, 'type'>) => type === 'terminal'

export function selectTab(dock: WorkbenchDockState, id: string): WorkbenchDockState {
  return { ...dock, activeTab: id, hidden: false }
}

/** What a tab shows. Its id can't tell: it stays the same when a file is moved. */
function subjectOf(tab: WorkbenchTab): string {
  switch (tab.type) {
    case 'file':
      return `file:${tab.path}`
    case 'image':
      return `image:${tab.image.path}`
    case 'folder':
      return `folder:${tab.root.path}`
    case 'references':
      return `references:${tab.target.path}`
    default:
      return tab.id
  }
}

/** Brings the tab to the front. Of what is open already, only files and images are read afresh. */
export function openTab(dock: WorkbenchDockState, tab: WorkbenchTab): WorkbenchDockState {
  const subject = subjectOf(tab)
  const known = dock.tabs.find((open) => subjectOf(open) === subject)
  if (!known) {
    const isTaken = dock.tabs.some(({ id }) => id === tab.id)
    const added = isTaken ? { ...tab, id: `${tab.id}#${crypto.randomUUID()}` } : tab
    return selectTab({ ...dock, tabs: [...dock.tabs, added] }, added.id)
  }
  const isReadAfresh = tab.type === 'file' || tab.type === 'image'
  const fresh = isReadAfresh ? { ...tab, id: known.id } : known
  const tabs = dock.tabs.map((open) => (open === known ? fresh : open))
  return selectTab({ ...dock, tabs }, known.id)
}

function tabAfterMove(tab: WorkbenchTab, move: ItemMoved): WorkbenchTab {
  switch (tab.type) {
    case 'file':
      return entryAfterMove(tab, move)
    case 'image':
      return { ...tab, image: entryAfterMove(tab.image, move) }
    case 'folder':
      return { ...tab, root: entryAfterMove(tab.root, move) }
    case 'references':
      return { ...tab, target: entryAfterMove(tab.target, move) }
    default:
      return tab
  }
}

/** The tabs of what was moved, and of all that it holds, show it at its new place. */
export function followMove(dock: WorkbenchDockState, move: ItemMoved): WorkbenchDockState {
  return { ...dock, tabs: dock.tabs.map((tab) => tabAfterMove(tab, move)) }
}

/** Closes a tab. If it was the active one, the tab that moves into its place becomes active. */
export function closeTab(dock: WorkbenchDockState, id: string): WorkbenchDockState {
  const place = dock.tabs.findIndex((tab) => tab.id === id)
  if (place < 0) return dock
  const tabs = dock.tabs.toSpliced(place, 1)
  const next = tabs[place] ?? tabs.at(-1)
  return { ...dock, tabs, activeTab: dock.activeTab === id ? (next?.id ?? null) : dock.activeTab }
}

/** Selects the next or previous tab, and goes round at the ends. */
export function selectRelativeTab(dock: WorkbenchDockState, delta: 1 | -1): WorkbenchDockState {
  const active = dock.tabs.findIndex(({ id }) => id === dock.activeTab)
  const next = dock.tabs.at((Math.max(0, active) + delta) % dock.tabs.length)
  return next ? selectTab(dock, next.id) : dock
}

/** Selects the next or previous terminal, going round; from another tab, the first or last one. */
export function selectRelativeTerminalTab(
  dock: WorkbenchDockState,
  delta: 1 | -1,
): WorkbenchDockState {
  const terminals = dock.tabs.filter(isTerminalTab)
  const active = terminals.findIndex(({ id }) => id === dock.activeTab)
  const from = active < 0 && delta < 0 ? 0 : active
  const next = terminals.at((from + delta) % terminals.length)
  return next ? selectTab(dock, next.id) : dock
}

export function terminalTab(
  number: number,
  now: number,
  cwd?: string,
  initialCommand?: string,
): WorkbenchTab {
  const name = `Terminal ${number}`
  const folder = cwd && lastPathSegment(cwd)
  return {
    id: `terminal:${number}:${now}:${cwd ?? ''}`,
    type: 'terminal',
    title: cwd ? `Term ${folder ?? name}` : name,
    cwd,
    initialCommand,
  }
}

export function fileTab(
  { path, name, rel }: Pick<FileEntry, 'path' | 'name' | 'rel'>,
  reloadToken: number,
): WorkbenchTab {
  return { id: `file:${path}`, type: 'file', title: name, path, name, rel, reloadToken }
}

export function imageTab(image: ImageFileRead): WorkbenchTab {
  return { id: `image:${image.path}`, type: 'image', title: image.name, image }
}

export function folderTab(root: FileEntry): WorkbenchTab {
  return { id: `folder:${root.path}`, type: 'folder', title: root.name || 'Folder', root }
}

export function nodeTab(node: WorkspaceMapNode): WorkbenchTab {
  return { id: `node:${node.id}`, type: 'node', title: node.label, node }
}

export function referencesTab(target: FileEntry): WorkbenchTab {
  const title = `Refs ${target.name || lastPathSegment(target.path)}`
  return { id: `references:${target.path}`, type: 'references', title, target }
}

/** How far a dock may take up the screen, in per cent. */
export const DOCK_LIMITS = { right: [32, 74], bottom: [22, 68] } as const

export function clampDockSize(position: DockPosition, pct: number): number {
  const [least, most] = DOCK_LIMITS[position]
  return Math.min(most, Math.max(least, pct))
}

/** The size that puts a dock's edge below the pointer; null where there is no room at all. */
export function dockSizeAt(
  position: DockPosition,
  pointer: { clientX: number; clientY: number },
  area: Pick<DOMRect, 'right' | 'bottom' | 'width' | 'height'>,
): number | null {
  const [reach, whole] =
    position === 'right'
      ? [area.right - pointer.clientX, area.width]
      : [area.bottom - pointer.clientY, area.height]
  return whole > 0 ? clampDockSize(position, (reach / whole) * 100) : null
}
