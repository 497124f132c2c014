import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import { isRecord, text } from '../../shared/values.ts'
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

export function remember(id: string, path: string, mark: string | undefined): FormerFolder {
  const since = new Date().toISOString()
  return { id, place: placeOf(path), ...(mark && { mark }), since }
}

/** By its place too: a folder that was cloned or copied back there has a new mark. */
export function recall(
  former: readonly FormerFolder[],
  path: string,
  mark: string | undefined,
): string | undefined {
  const place = placeOf(path)
  const known =
    former.find((folder) => mark !== undefined && folder.mark === mark) ??
    former.find((folder) => folder.place === place)
  return known?.id
}

export function readFormerFolders(stored: unknown): FormerFolder[] {
  return (Array.isArray(stored) ? stored : [])
    .filter(isRecord)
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

function placeOf(path: string): string {
  return createHash('sha256').update(path).digest('hex')
}
