import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { colorForName } from '../../shared/workspaces/colors.ts'
import type { ConnectedFolder } from '../../shared/workspaces/types.ts'
import { readFolder } from '../application/files.ts'
import {
  beginsDrive,
  type FormerFolder,
  folderMark,
  isReplaced,
  placeOf,
  remember,
} from './folder-memory.ts'
import { isInside } from './path-boundary.ts'

/**
 * Which folder is which. Chats, decisions and permissions go by a folder's id, so one that only looks
 * like a known one must not get them: its record is unsure until the operator says whether it is.
 */

/** As it is stored. */
export interface ConnectedWorkspace extends ConnectedFolder {
  /** Of the folder that the operator meant, whatever lies at the path by now. */
  mark?: string
  /** A drive begins there. */
  isDrive?: boolean
}

export interface KnownFolders {
  workspaces: ConnectedWorkspace[]
  disconnected: FormerFolder[]
}

/** What is kept by a folder's path has to follow. Of a disconnected one only a digest tells where from. */
export interface FolderMove {
  from: { path: string } | { digest: string }
  to: string
}

export interface Change {
  workspace: ConnectedWorkspace
  moves: FolderMove[]
}

/** What is at its path is the bare place of a drive. One that holds files is a folder by itself. */
export function isDriveAway({ path, formerPath, isDrive }: ConnectedWorkspace): boolean {
  const mayBeAway = isDrive === true && formerPath === undefined && !beginsDrive(path)
  return mayBeAway && readFolder(path).length === 0
}

const isMissing = (workspace: ConnectedWorkspace) =>
  !existsSync(workspace.path) || isDriveAway(workspace)

export function isUnsure(workspace: ConnectedWorkspace): boolean {
  const { path, formerPath, mark } = workspace
  return !isMissing(workspace) && (formerPath !== undefined || isReplaced(mark, path))
}

export function withState(workspace: ConnectedWorkspace): ConnectedWorkspace {
  if (isMissing(workspace)) return { ...workspace, state: 'missing' }
  return isUnsure(workspace) ? { ...workspace, state: 'unsure' } : workspace
}

/**
 * A folder with a known mark is that folder, wherever it is. One at a known place, or with the name of
 * one that is missing, may be a copy of it or another.
 */
export function connectFolder(known: KnownFolders, path: string, name: string): Change {
  const mark = folderMark(path)
  const alike = known.workspaces.filter((one) => isMovedTo(one, path, mark))
  const moved = alike.find((one) => one.path === path) ?? alike[0]
  if (moved) return { workspace: moved, moves: place(known, moved, path) }
  const returned = findReturned(known, mark)
  if (returned) return addFolder(known, path, name, returned)

  const atPlace = known.workspaces.find((one) => one.path === path)
  if (atPlace) {
    // The operator may mean what is there without the drive.
    if (isDriveAway(atPlace)) delete atPlace.isDrive
    return { workspace: atPlace, moves: [] }
  }
  const former = known.disconnected.findLast(({ place }) => place === placeOf(path))
  if (former) return addFolder(known, path, name, former)

  const namesake = known.workspaces.find(
    (one) => isMissing(one) && basename(one.path) === basename(path),
  )
  if (!namesake) return addFolder(known, path, name)
  Object.assign(namesake, { formerPath: placeKnown(namesake), path, isNamed: true })
  return { workspace: namesake, moves: [] }
}

/**
 * The operator says where a folder is now. Others that are missing may have moved along, as when a
 * whole home was copied: those that lie beside it again become unsure.
 */
export function locateFolder(
  known: KnownFolders,
  workspace: ConnectedWorkspace,
  path: string,
  isAllowed: (path: string) => boolean,
): Change {
  const mark = folderMark(path)
  const other = known.workspaces.find(
    (one) => one !== workspace && (one.path === path || isMovedTo(one, path, mark)),
  )
  if (other) throw new Error(`That folder is connected already, as ${other.name}.`)
  if (findReturned(known, mark)) {
    throw new Error('That is another folder, which was connected before. Connect it by itself.')
  }
  const from = placeKnown(workspace)
  const moves = place(known, workspace, path)
  for (const missing of known.workspaces.filter(isMissing)) {
    const formerPath = placeKnown(missing)
    const beside = movedAlong(formerPath, from, path)
    if (beside && isAllowed(beside) && !known.workspaces.some((one) => one.path === beside)) {
      Object.assign(missing, { formerPath, path: beside })
    }
  }
  return { workspace, moves }
}

/** What the operator says of an unsure one. Another folder begins anew, if it was to be connected. */
export function settleFolder(
  known: KnownFolders,
  workspace: ConnectedWorkspace,
  isSame: boolean,
): Change {
  const { path, formerPath, isNamed } = workspace
  if (isSame) return { workspace, moves: place(known, workspace, path) }
  const other = findMovedTo(known, path)
  const moves = leavePlace(known, workspace)
  if (formerPath && !isNamed) return { workspace, moves }
  if (other) return { workspace: other, moves: [...moves, ...place(known, other, path)] }
  const added = addFolder(known, path, '', findReturned(known, folderMark(path)))
  return { workspace: added.workspace, moves: [...moves, ...added.moves] }
}

/** Two connected folders that lie in each other's place: their marks leave nothing to ask. */
export function followSwap(known: KnownFolders): Change | null {
  for (const workspace of known.workspaces.filter(isUnsure)) {
    const { id, path } = workspace
    const other = findMovedTo(known, path)
    if (!other || findMovedTo(known, other.path) !== workspace) continue
    const waiting = `${path} (moved ${id.slice(0, 6)})`
    const moves = [
      { from: { path }, to: waiting },
      { from: { path: other.path }, to: path },
      { from: { path: waiting }, to: other.path },
    ]
    Object.assign(workspace, { path: other.path })
    Object.assign(other, { path })
    return { workspace, moves }
  }
  return null
}

/** The folder lies there, and no other. */
function place(known: KnownFolders, workspace: ConnectedWorkspace, path: string): FolderMove[] {
  const from = placeKnown(workspace)
  const moves = known.workspaces
    .filter((other) => other !== workspace && other.path === path)
    .flatMap((other) => leavePlace(known, other))
  Object.assign(workspace, { path, mark: folderMark(path) })
  delete workspace.isDrive
  delete workspace.formerPath
  delete workspace.isNamed
  return from === path ? moves : [...moves, { from: { path: from }, to: path }]
}

/**
 * Its folder isn't the one at its path. It is missing where it was, or, when it was there, is
 * remembered for its return; what is kept by its path then waits under a name that no other has.
 */
function leavePlace(known: KnownFolders, workspace: ConnectedWorkspace): FolderMove[] {
  const { id, path, formerPath, mark } = workspace
  if (formerPath) {
    workspace.path = formerPath
    delete workspace.formerPath
    delete workspace.isNamed
    return []
  }
  const to = `${path} (disconnected ${id.slice(0, 6)})`
  known.workspaces.splice(known.workspaces.indexOf(workspace), 1)
  known.disconnected.push(remember(id, to, mark))
  return [{ from: { path }, to }]
}

function addFolder(known: KnownFolders, path: string, name: string, former?: FormerFolder): Change {
  const moves = known.workspaces
    .filter((other) => other.path === path)
    .flatMap((other) => leavePlace(known, other))
  const now = new Date().toISOString()
  const workspace: ConnectedWorkspace = {
    id: former?.id ?? randomBytes(8).toString('hex'),
    name: name || visibleSigns(basename(path)) || 'Workspace',
    path,
    // By this, one that took the place of the former is unsure.
    mark: former?.mark ?? folderMark(path),
    color: colorForName(basename(path)),
    builtin: false,
    createdAt: now,
    lastOpenedAt: now,
  }
  known.workspaces.push(workspace)
  if (!former) return { workspace, moves }
  known.disconnected.splice(known.disconnected.indexOf(former), 1)
  return { workspace, moves: [...moves, { from: { digest: former.place }, to: path }] }
}

/** Where the folder itself was last. */
export const placeKnown = ({ formerPath, path }: ConnectedWorkspace) => formerPath ?? path

const findReturned = ({ disconnected }: KnownFolders, mark: string | undefined) =>
  disconnected.find((former) => mark !== undefined && former.mark === mark)

function findMovedTo({ workspaces }: KnownFolders, path: string): ConnectedWorkspace | undefined {
  const mark = folderMark(path)
  return workspaces.find(
    (one) => !one.formerPath && one.path !== path && isMovedTo(one, path, mark),
  )
}

/** Not while it is still where it was: a disk that is copied whole has the same marks. */
function isMovedTo(known: ConnectedWorkspace, path: string, mark: string | undefined): boolean {
  if (mark === undefined || known.mark !== mark) return false
  return known.path === path || folderMark(known.path) !== mark
}

/** Where something is if it moved together with another. */
function movedAlong(path: string, from: string, to: string): string | null {
  let [fromRoot, toRoot] = [from, to]
  while (basename(fromRoot) === basename(toRoot) && dirname(fromRoot) !== fromRoot) {
    fromRoot = dirname(fromRoot)
    toRoot = dirname(toRoot)
  }
  const isBeside = fromRoot !== from && isInside(path, fromRoot)
  return isBeside ? join(toRoot, relative(fromRoot, path)) : null
}
