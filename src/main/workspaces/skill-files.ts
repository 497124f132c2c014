import { lstatSync, readdirSync, rmdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { detachFromHardLinks, writeFileAtomically } from '../application/storage/files.ts'
import { findLink } from './path-boundary.ts'

export interface SkillFile {
  /** Relative to the skill's folder. */
  rel: string
  buf: Uint8Array
}

/**
 * Brings a skill's copy up to date. What is outdated goes first, since a new file may need the
 * place; whatever else lies there stays. Answers the paths written.
 */
export function replaceSkillFiles(
  folder: string,
  files: readonly SkillFile[],
  outdated: readonly string[],
): string[] {
  const places = files.map(({ rel, buf }) => {
    const path = rel.replaceAll('\\', '/').replace(/^\/+/, '')
    if (!isSkillPath(folder, path)) throw new Error('Invalid skill file path')
    return { path, buf }
  })
  const copied = places.map(({ path }) => path)
  for (const path of outdated) {
    if (!copied.includes(path) && isSkillPath(folder, path)) removeFile(folder, join(folder, path))
  }
  for (const { path, buf } of places) {
    const file = join(folder, path)
    detachFromHardLinks(file)
    writeFileAtomically(file, buf)
  }
  return copied
}

function isSkillPath(folder: string, path: string): boolean {
  const isPlain = path.split('/').every((segment) => !['', '.', '..'].includes(segment))
  return isPlain && !findLink(folder, join(folder, path))
}

/** Removes a file, and the folders that it leaves empty. */
function removeFile(folder: string, file: string): void {
  if (!lstatSync(file, { throwIfNoEntry: false })?.isFile()) return
  rmSync(file)
  for (let parent = dirname(file); parent !== folder; parent = dirname(parent)) {
    if (readdirSync(parent).length > 0) return
    rmdirSync(parent)
  }
}
