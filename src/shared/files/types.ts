import type { Envelope } from '../channels/define.ts'

export type GitStatus = 'untracked' | 'conflicted' | 'added' | 'renamed' | 'deleted' | 'modified'

export interface FileEntry {
  /** Absolute, as the entry was reached: links on the way are not resolved. */
  path: string
  /** Relative to the Core inside the Core, else the same as `workspaceRel`. */
  rel: string
  /** Relative to the Core's parent folder, with forward slashes. */
  workspaceRel: string
  name: string
  type: 'directory' | 'file'
  /** Level below the start of a listing, which itself has 0; also 0 in search results. */
  depth: number
  updatedMs: number
  size: number
  exists: boolean
  gitStatus?: GitStatus
  /** How many entries of a listed folder the listing leaves out; absent when it is whole. */
  unlisted?: number
  /** Set on the first hit of a search whose time was up before it had looked everywhere. */
  isCut?: boolean
}

export interface MappedEntry extends FileEntry {
  /** The text that named the entry. */
  mapped: string
  why: string
}

export type MapSection = 'folders' | 'files' | 'workflows' | 'logs' | 'prompts'

export interface WorkspaceMapNode extends Record<MapSection, MappedEntry[]> {
  id: string
  label: string
  summary: string
  safeActions: string[]
  /** How many entries of a connected folder's top are left out; absent when none is. */
  unlisted?: number
}

export interface MappedRoot {
  key: string
  label: string
  path: string
  enabled: boolean
  kind: string
}

export interface WorkspaceMapSnapshot {
  version: number
  generatedFor: string
  notes: string[]
  approvedRoots: MappedRoot[]
  mapPath: string
  nodes: Record<string, WorkspaceMapNode>
}

/** A file below one of the fixed Core folders. */
export interface RootFileEntry {
  path: string
  rel: string
  name: string
  updatedMs: number
  size: number
}

export interface TextFileRead {
  ok: true
  path: string
  rel: string
  name: string
  content: string
  updatedMs: number
  size: number
  /** False when `content` can't be saved back without loss: the file is for preview only. */
  isUtf8: boolean
}

export interface ImageFileRead {
  ok: true
  path: string
  rel: string
  name: string
  mime: string
  dataUrl: string
  updatedMs: number
  size: number
}

export interface FileSaveResult {
  ok: true
  path: string
  updatedMs: number
  size: number
}

export interface OpenedPath {
  ok: true
  path: string
}

export interface DeclinedPath {
  ok: false
  path: string
  cancelled: true
}

export interface OpenedUrl {
  ok: true
  url: string
}

export type TerminalLinkResolution =
  | { ok: true; kind: 'url'; url: string; text: string }
  | {
      ok: true
      kind: 'file' | 'directory'
      text: string
      path: string
      rel: string
      name: string
      entry: FileEntry
      line: number | null
      column: number | null
    }
  | { ok: false; kind: 'none'; text?: string; error: string }

export interface ReferenceRow {
  surface: string
  path: string
  rel: string
  line: number
  match: string
  preview: string
}

export interface ReferenceSearchResult {
  target: FileEntry
  terms: string[]
  surfaces: string[]
  rows: ReferenceRow[]
  /** The search ended early: there may be more. */
  isCut: boolean
}

export interface MappedFolder extends MappedEntry {
  nodeId: string
  nodeLabel: string
}

export interface CleanupPlan {
  generatedAt: string
  reportPath: string
  mapPath: string
  mappedFolders: MappedFolder[]
  unmappedTopLevel: string[]
  staleAreas: string[]
  proposedMoves: string[]
  referenceSurfaces: string[]
  reportAvailable: boolean
}

export interface WorkspaceFilesChanged {
  /** Absent on the notice of a drop, as is the name: match `root` or `folder` instead. */
  workspaceId?: string
  workspaceName?: string
  root: string
  /** The last of the changes that the notice sums up. */
  path: string
  /** `path` relative to `root`; empty for the root itself. */
  rel: string
  /** The deepest folder that holds all changes that the notice sums up. */
  folder: string
  eventType: 'rename' | 'change'
  generatedAt: string
}

export interface QuickNote {
  ts: string
  text: string
}

export type NoteAppended = Envelope<{ note: QuickNote; file: string }>
export type NoteList = Envelope<{ notes: QuickNote[]; file: string }, { notes: QuickNote[] }>

/** An item has got another path, and with it all that it holds. */
export interface ItemMoved {
  from: string
  to: string
}

/** How far a dropped item has been copied. Null is sent when the copying has ended. */
export interface DropProgress {
  name: string
  /** Files and folders so far. */
  copied: number
}

export interface DropItemResult {
  src: string
  /** Of what was moved: its real path until then. */
  from?: string
  target?: string
  status: 'moved' | 'copied' | 'skipped' | 'error'
  /**
   * `same-location`, `exists` or `stopped` for skipped; `source-missing`, `into-itself`,
   * `inside-replaced` or a message else.
   */
  reason?: string
  /**
   * Of what was replaced: the name that it has got beside the target, or null when it went to the
   * trash.
   */
  keptAs?: string | null
}

export type DropResult = Envelope<{ results: DropItemResult[] }, { results: DropItemResult[] }>

export type CoreCommitResult =
  | { ok: true; committed: true; sha: string; branch: string; files: string[]; pushed: false }
  | { ok: true; committed: false; reason: 'no-change'; branch: string; files: string[] }
  | { ok: false; reason?: 'outside-core' | 'secret' | 'commit-rejected'; error: string }
  /** `removable`: no git runs that could hold the lock, so the next call may take it away. */
  | { ok: false; reason: 'locked'; lock: string; removable: boolean; error: string }
