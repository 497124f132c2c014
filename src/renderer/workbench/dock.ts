import type { FileEntry } from '../../shared/files/types.ts'
import type { TerminalSessionContext } from '../../shared/terminals/types.ts'
import type { ViewId } from './view-ids.ts'

export type DockRegion = 'top' | 'bottom'

/** A panel's parameters are saved with the layout: they must survive JSON. */
interface ViewPanelParameters {
  kind: 'view'
  viewId: ViewId
  region: DockRegion
}

export interface TerminalPanelParameters extends ViewPanelParameters {
  viewId: 'terminal'
  cwd?: string
  initialCommand?: string
  sessionContext?: TerminalSessionContext
  /** A live session to attach to instead of starting one. */
  attachSessionId?: string
  /** Start the session as soon as the panel is mounted. */
  autoStart?: boolean
  /** Show the saved scrollback of a former session. */
  restoreHistory?: boolean
}

/** Counted from 1, as programs print it. */
export interface TextPlace {
  line: number
  column: number | null
}

export interface FilePanelParameters {
  kind: 'file'
  path: string
  name: string
  rel: string
  region: 'top'
  readOnly?: boolean
  /** Opened by the operator in this run: only then may another application be launched. */
  userOpened?: boolean
  /** A new value asks the tab to read the file again. */
  reloadToken?: number
  /** A new object asks the tab to show that place. */
  place?: TextPlace
}

interface FolderPanelParameters {
  kind: 'folder'
  root: FileEntry
  region: 'top'
}

export type PanelParameters =
  ViewPanelParameters | TerminalPanelParameters | FilePanelParameters | FolderPanelParameters

export interface PanelPosition {
  reference: string
  direction: 'within' | 'right' | 'below'
}

export interface AddPanel {
  id: string
  title: string
  parameters: PanelParameters
  minimumWidth?: number
  minimumHeight?: number
  position?: PanelPosition
}

export interface DockPanel {
  readonly id: string
  readonly title: string
  readonly parameters: PanelParameters
  focus(): void
  setTitle(title: string): void
  setParameters(parameters: PanelParameters): void
}

/** What a saved layout holds that this app reads; the rest belongs to the docking library. */
export interface SavedLayout {
  panels?: Record<string, SavedPanel>
  [rest: string]: unknown
}

export interface SavedPanel {
  params?: Record<string, unknown>
  minimumWidth?: number
  minimumHeight?: number
  [rest: string]: unknown
}

export interface Bounds {
  left: number
  top: number
  width: number
  height: number
}

export interface DockEvents {
  onActivePanelChange(panel: DockPanel | null): void
  onPanelAdded(): void
  onPanelRemoved(panelId: string): void
  onLayoutChange(): void
  /** A tab, or a whole group by its own handle, is about to be dragged. */
  onDragStart(source: DragSource): void
}

export interface DragSource {
  /** The dragged tab; null while a whole group is dragged. */
  panelId: string | null
  tearOut(pageUrl: string, bounds: Bounds): void
}

/** A dock without the library that draws it, which only `dock-adapter.tsx` knows. */
export interface Dock {
  panels(): DockPanel[]
  panel(id: string): DockPanel | null
  activePanel(): DockPanel | null
  add(panel: AddPanel): DockPanel
  /** `unmountNow`: its screen is gone when this returns. Not while the page is drawing. */
  remove(id: string, options?: { unmountNow?: boolean }): void
  /** The next or previous tab, group after group and round again. */
  step(direction: 1 | -1): void
  save(): SavedLayout
  restore(layout: SavedLayout): void
  clear(): void
  equalizeSplits(): void
  /** Pixels that the panels need in all, one below the other. */
  minimumHeight(): number
  /** True while the panel lives in a window of its own. */
  isTornOut(id: string): boolean
  /** True while restored windows are opening: a layout saved meanwhile would lack them. */
  isOpening(): boolean
  /** The tab of this dock that is being dragged right now. */
  draggedPanelId(): string | null
  subscribe(events: DockEvents): () => void
}
