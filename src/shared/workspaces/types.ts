/** The id of the entry that stands for the connected Core. It is listed, never stored. */
export const BUILTIN_ID = '__brackwell__'

/** A disconnected folder that is connected again within this time has its chats back. */
export const CHATS_KEPT_DAYS = 90

interface Listed {
  id: string
  name: string
  color: string
  createdAt: string
  lastOpenedAt: string
}

interface BuiltinWorkspace extends Listed {
  builtin: true
  path: null
  state?: undefined
}

export interface ConnectedFolder extends Listed {
  builtin: false
  /** Its real path. */
  path: string
  /** The folder isn't at its path. */
  state?: 'missing'
}

/** The Core or a folder that the operator connected. */
export type WorkspaceRecord = BuiltinWorkspace | ConnectedFolder

export interface WorkspaceRegistry {
  version: number
  activeId: string
  /** The built-in entry first, then the folders in the order they were connected. */
  workspaces: WorkspaceRecord[]
  /** Ids of folders that were disconnected too long ago for their chats to be kept. */
  forgotten: string[]
  /** Where the list is, when it can't be read. Its folders are missing. */
  damagedFile?: string
}

/** A path that the operating system asked the app to open. */
export interface ExternalOpenItem {
  path: string
  name: string
  type: 'file' | 'directory'
  allowed: boolean
  exists: boolean
}

interface LayerFolderStatus {
  key: string
  label: string
  path: string
  rel: string
  exists: boolean
}

interface LayerFileStatus {
  key: string
  path: string
  rel: string
  exists: boolean
}

/** What the layer keeps of the first run's answers. */
export interface LayerOnboarding {
  focus: string | null
  firstTask: string | null
  name: string | null
  completedAt: string | null
}

interface LayerAgent {
  enabled?: boolean
  installedPacks?: string[]
  skillsRoot?: string
}

/** `.orrelin/workspace.json`. */
export interface WorkspaceManifest {
  schemaVersion: number
  workspaceId: string
  name: string
  root: string
  createdAt: string
  updatedAt: string
  orrelin: Record<string, string>
  agents: Record<string, LayerAgent>
  integrations: Record<string, unknown>
  onboarding?: LayerOnboarding
  privacy: { secretsStorage: string; egressLog: string; indexPHI: boolean }
}

/** The error for a layer whose folder is a link that leads out of the workspace. */
export const LAYER_OUTSIDE = 'Invalid Orrelin workspace path'

export interface WorkspaceLayerStatus {
  ok: true
  initialized: boolean
  schemaVersion: number | null
  root: string
  layerPath: string
  rel: string
  manifestPath: string
  /** As found on disk: anyone may have written it. */
  manifest: Partial<WorkspaceManifest> | null
  /** Where the manifest is that was found damaged. */
  damagedFile?: string
  directories: LayerFolderStatus[]
  files: LayerFileStatus[]
  /** Present where links stand in the place of what the app keeps there. They are left out. */
  links?: string[]
  counts: Record<'tasks' | 'events' | 'boardroom' | 'decisions' | 'notifications', number>
  missing: string[]
}

export type LayerInstallResult =
  | { ok: true; created: boolean; root: string }
  | { ok: false; created: false; root?: string; error: string }

/** `manifest.json` of a skill installed into a workspace. */
export interface WorkspaceSkillManifest {
  schemaVersion: number
  agent: string
  id: string
  label: string
  sourceRel: string | null
  sourceDigest: string | null
  installedAt: string
  installedPath: string
  copiedFiles: string[]
}

export interface AdapterSync {
  ok: true
  /** How many skills are installed. */
  skills: number
  /** "linked research", "unlinked research" and the like. */
  linkChanges: string[]
  /** Names of the documents written. */
  docChanges: string[]
}

export interface SkillInstallation {
  ok: true
  root: string
  installDir: string
  rel: string
  manifest: WorkspaceSkillManifest
  adapters: AdapterSync | NotInitialized | null
}

export interface NotInitialized {
  ok: false
  reason: 'not-initialized'
}

export type WorkspaceLayerAnswer = WorkspaceLayerStatus | { ok: false; error: string }
