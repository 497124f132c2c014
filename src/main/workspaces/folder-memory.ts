import { createHash } from 'node:crypto'
import { existsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { records, text } from '../../shared/values.ts'
import { CHATS_KEPT_DAYS } from '../../shared/workspaces/types.ts'

/**
 * What is left of a folder that was disconnected: enough to know it again, whose decisions and chats
 * go by the id, but neither its name nor its place.
 */
export interface FormerFolder {
  id: string
  /** A digest of its path. */
  place: string
  mark?: string
  /** ISO time of the disconnection. */
  since: string
}

/**
 * Stays with a folder that is renamed or moved on its disk, and is no other's. Missing where the
 * disk can't tell.
 */
export function folderMark(path: string): string | undefined {
  try {
    const { ino, birthtimeNs } = statSync(path, { bigint: true })
    return birthtimeNs > 0n ? `${ino}-${birthtimeNs}` : undefined
  } catch {
    return undefined
  }
}

/**
 * Whether another folder lies where the one with that mark was. USB sticks number their folders anew
 * each time they are plugged in, but tell when each was made, in hundredths of a second.
 */
export function isReplaced(mark: string | undefined, path: string): boolean {
  if (!mark || !existsSync(path)) return false
  const stable = (known = '') => (/0{7}$/.test(known) ? known.replace(/^.*-/, '') : known)
  return stable(folderMark(path)) !== stable(mark)
}

/** Whether a drive begins at that folder. The folder itself may stay when the drive is taken away. */
export function beginsDrive(path: string): boolean {
  try {
    return statSync(path).dev !== statSync(dirname(path)).dev
  } catch {
    return false
  }
}

export function remember(id: string, path: string, mark: string | undefined): FormerFolder {
  const since = new Date().toISOString()
  return { id, place: placeOf(path), ...(mark && { mark }), since }
}

export function readFormerFolders(stored: unknown): FormerFolder[] {
  return records(stored)
    .map(({ id, place, mark, since }) => ({
      id: text(id),
      place: text(place),
      ...(text(mark) && { mark: text(mark) }),
      since: text(since),
    }))
    .filter(({ id }) => id !== '')
}

export function isForgotten({ since }: FormerFolder): boolean {
  return Date.now() - Date.parse(since) > CHATS_KEPT_DAYS * 24 * 60 * 60 * 1000
}

/** The path with that digest, among those given and the folders that they lie in. */
export function findPlace(paths: Iterable<string>, digest: string): string | undefined {
  const seen = new Set<string>()
  for (const path of paths) {
    for (let folder = path; !seen.has(folder); folder = dirname(folder)) {
      if (placeOf(folder) === digest) return folder
      seen.add(folder)
    }
  }
}

export function placeOf(path: string): string {
  return createHash('sha256').update(path).digest('hex')
}
