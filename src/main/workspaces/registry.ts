import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { boundedText, isRecord, text } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { colorForName } from '../../shared/workspaces/colors.ts'
import {
  BUILTIN_ID,
  type WorkspaceRecord,
  type WorkspaceRegistry,
} from '../../shared/workspaces/types.ts'
import { closeToOthers, PRIVATE, readJsonRecord, writeJson } from '../application/files.ts'
import { damagedCopy, setAside } from '../application/set-aside.ts'
import type { ApprovedRoot, StartUp } from '../application/startup.ts'
import {
  beginsDrive,
  folderMark,
  isForgotten,
  readFormerFolders,
  remember,
} from './folder-memory.ts'
import {
  type Change,
  type ConnectedWorkspace,
  connectFolder,
  type FolderMove,
  followSwap,
  isDriveAway,
  isUnsure,
  type KnownFolders,
  locateFolder,
  placeKnown,
  settleFolder,
  withState,
} from './known-folders.ts'
import { isEndless, realPathOrSame } from './path-boundary.ts'
import { assertSafeWorkspaceRoot } from './root-safety.ts'

export type { ConnectedWorkspace } from './known-folders.ts'

const MAX_NAME = 200

interface StoredRegistry extends KnownFolders {
  version: number
  activeId: string
}

export type Registry = ReturnType<typeof createRegistry>

/**
 * The list of connected folders. It lives in its file alone: every call reads it afresh, so a
 * removed folder stops being trusted at once.
 */
export function createRegistry(
  startup: Pick<StartUp, 'USER_DATA' | 'CREDS_DIR' | 'CORE_ROOT'>,
  homeFolder = homedir(),
  moved: (move: FolderMove) => void = () => {},
) {
  const file = join(startup.USER_DATA, 'workspaces.json')
  closeToOthers(file)

  /** Null when it is damaged: it stays in its place until the next change. */
  function readStored(): (Record<string, unknown> & { workspaces: unknown[] }) | null {
    const stored = readJsonRecord(file) ?? (existsSync(file) ? null : {})
    const workspaces = stored?.workspaces ?? []
    return stored && Array.isArray(workspaces) ? { ...stored, workspaces } : null
  }

  /** Keys this version doesn't know survive a change. */
  function read(stored = readStored()): StoredRegistry {
    return {
      ...stored,
      version: (stored?.version as number) || 1,
      activeId: text(stored?.activeId) || BUILTIN_ID,
      workspaces: (stored?.workspaces ?? []).filter(isUsable).map(completed),
      disconnected: readFormerFolders(stored?.disconnected),
    }
  }

  /** Records that this version can't use stay too: a later one may have written them. */
  function write(registry: StoredRegistry): void {
    const stored = readStored()
    if (!stored) setAside(file)
    const unusable = (stored?.workspaces ?? []).filter((one) => isRecord(one) && !isUsable(one))
    const workspaces = registry.workspaces.map(marked)
    writeJson(file, { ...registry, workspaces: [...workspaces, ...unusable] }, PRIVATE)
  }

  function listWorkspaces(): WorkspaceRegistry {
    const stored = readStored()
    const { version, activeId, workspaces, disconnected } = read(stored)
    const listed = [builtinWorkspace(), ...workspaces.map(withState)]
    const isListed = listed.some(({ id, state }) => id === activeId && state !== 'unsure')
    return {
      version,
      activeId: isListed ? activeId : BUILTIN_ID,
      workspaces: listed,
      forgotten: disconnected.filter(isForgotten).map(({ id }) => id),
      damagedFile: stored ? damagedCopy(file) : file,
    }
  }

  function findWorkspace(id: string): WorkspaceRecord | null {
    const { workspaces } = listWorkspaces()
    return workspaces.find((known) => known.id === id && known.state !== 'unsure') ?? null
  }

  /** Nothing may be read of one that is unsure. */
  const connectedWorkspaces = () => read().workspaces.filter((workspace) => !isUnsure(workspace))

  function safeFolder(root: string): string {
    const path = realFolder(root)
    assertSafeWorkspaceRoot(path, homeFolder, startup)
    return path
  }

  function keep(
    registry: StoredRegistry,
    { workspace, moves }: Change,
    isActive = true,
  ): ConnectedWorkspace {
    workspace.lastOpenedAt = new Date().toISOString()
    if (isActive) registry.activeId = workspace.id
    write(registry)
    for (const move of moves) moved(move)
    return withState(workspace)
  }

  function findStored({ workspaces }: StoredRegistry, id: string): ConnectedWorkspace {
    const workspace = workspaces.find((known) => known.id === id)
    if (!workspace) throw new Error('Workspace not found')
    return workspace
  }

  return {
    listWorkspaces,
    findWorkspace,
    /** The built-in entry when no folder is active. */
    activeWorkspace(): WorkspaceRecord {
      const { activeId, workspaces } = listWorkspaces()
      return workspaces.find((workspace) => workspace.id === activeId)!
    },
    connectedWorkspaces,
    userWorkspaceRoots: (): ApprovedRoot[] =>
      connectedWorkspaces()
        // What was saved there would be hidden once the drive is back.
        .filter((workspace) => !isDriveAway(workspace))
        .map(({ id, name, path }) => ({
          key: `workspace:${id}`,
          label: name,
          path,
          enabled: true,
          kind: 'user',
        })),

    /** A folder that is connected already is made active and keeps its name. */
    addWorkspace({ root, name }: { root: string; name?: string }): ConnectedWorkspace {
      const givenName = boundedText(name, MAX_NAME, 'The name').trim()
      const path = safeFolder(root)
      const registry = read()
      return keep(registry, connectFolder(registry, path, givenName))
    },

    locateWorkspace(id: string, root: string): ConnectedWorkspace {
      const path = safeFolder(root)
      const registry = read()
      const isAllowed = (folder: string) => {
        try {
          return safeFolder(folder) === folder
        } catch {
          return false
        }
      }
      return keep(registry, locateFolder(registry, findStored(registry, id), path, isAllowed))
    },

    /** Whether an unsure folder is the same as before. One that is sure stays as it is. */
    settleWorkspace(id: string, isSame: boolean): ConnectedWorkspace {
      const registry = read()
      const workspace = findStored(registry, id)
      return isUnsure(workspace)
        ? keep(registry, settleFolder(registry, workspace, isSame), registry.activeId === id)
        : workspace
    },

    /** Whether connected folders had changed places. */
    followSwaps(): boolean {
      const registry = read()
      let hasMoved = false
      for (let change = followSwap(registry); change; change = followSwap(registry)) {
        keep(registry, change, false)
        hasMoved = true
      }
      return hasMoved
    },

    removeWorkspace(id: string): boolean {
      if (id === BUILTIN_ID) throw new Error('Built-in workspace cannot be removed')
      const registry = read()
      const removed = registry.workspaces.find((workspace) => workspace.id === id)
      if (!removed) return false
      const path = placeKnown(removed)
      const remaining = registry.workspaces.filter((workspace) => workspace !== removed)
      registry.workspaces = remaining
      registry.disconnected.push(remember(id, path, removed.mark ?? folderMark(path)))
      if (registry.activeId === id) registry.activeId = remaining[0]?.id ?? BUILTIN_ID
      write(registry)
      return true
    },

    renameWorkspace(id: string, name: string): WorkspaceRecord | null {
      if (id === BUILTIN_ID) throw new Error('Built-in workspace cannot be renamed')
      const registry = read()
      const workspace = registry.workspaces.find((known) => known.id === id)
      if (!workspace) return null
      workspace.name = boundedText(name, MAX_NAME, 'The name').trim() || workspace.name
      write(registry)
      return workspace
    },

    setActiveWorkspace(id: string): WorkspaceRecord {
      const listed = findWorkspace(id)
      if (!listed) throw new Error('Workspace not found')
      const registry = read()
      registry.activeId = id
      const stored = registry.workspaces.find((workspace) => workspace.id === id)
      if (stored) stored.lastOpenedAt = new Date().toISOString()
      write(registry)
      return listed
    },
  }
}

function builtinWorkspace(): WorkspaceRecord {
  return {
    id: BUILTIN_ID,
    name: 'Core (built-in)',
    path: null,
    color: '#34a98a',
    builtin: true,
    createdAt: '1970-01-01T00:00:00.000Z',
    lastOpenedAt: new Date().toISOString(),
  }
}

function realFolder(root: string): string {
  // An empty text would stand for the folder that this process happens to run in.
  const path = root && !isEndless(root) ? resolve(root) : ''
  if (!existsSync(path)) throw new Error('Folder does not exist')
  const real = realPathOrSame(path)
  if (!statSync(real).isDirectory()) throw new Error('Path is not a directory')
  return real
}

function isUsable(value: unknown): value is ConnectedWorkspace {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    value.id !== BUILTIN_ID &&
    typeof value.path === 'string' &&
    value.path !== ''
  )
}

/** By what a folder is known again. An earlier version, or the disk at the time, may not have said. */
function marked(workspace: ConnectedWorkspace): ConnectedWorkspace {
  const { path, formerPath, mark } = workspace
  const found = folderMark(path)
  const isItself = mark ? mark === found : !isDriveAway(workspace)
  if (formerPath || !isItself) return workspace
  return { ...workspace, mark: found, isDrive: beginsDrive(path) || undefined }
}

function completed(stored: ConnectedWorkspace): ConnectedWorkspace {
  const folder = basename(stored.path)
  return {
    ...stored,
    name: visibleSigns(text(stored.name) || folder),
    color: text(stored.color) || colorForName(folder),
    builtin: false,
  }
}
