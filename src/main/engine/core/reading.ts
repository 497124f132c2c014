import type { Dirent } from 'node:fs'
import { join } from 'node:path'
import { compareText } from '../../../shared/compare.ts'
import { readFolder, safeStat } from '../../application/storage/files.ts'

/** A folder's entries by name, so that lists cut to a length hold the same ones each time. */
export function readSortedFolder(folder: string): Dirent[] {
  return readFolder(folder).sort((a, b) => compareText(a.name, b.name))
}

export function ageInHours(file: string, now: number): number | null {
  const stats = safeStat(file)
  return stats ? (now - stats.mtimeMs) / 3_600_000 : null
}

const DEPENDENCY_FOLDERS = ['node_modules', '.git']
const SKIPPED_FOLDERS = [...DEPENDENCY_FOLDERS, 'archive']

/** The files of a folder and of its subfolders, `depth` levels down. Links to folders are not followed. */
export function listFiles(folder: string, depth: number, skipped = SKIPPED_FOLDERS): string[] {
  return readSortedFolder(folder).flatMap((entry) => {
    if (skipped.includes(entry.name)) return []
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return depth > 0 ? listFiles(path, depth - 1, skipped) : []
    return entry.isFile() || (entry.isSymbolicLink() && safeStat(path)?.isFile()) ? [path] : []
  })
}

interface DatedFile {
  path: string
  updatedMs: number
  size: number
}

export function newestFiles(paths: string[], limit: number): DatedFile[] {
  return paths
    .map((path) => {
      const stats = safeStat(path)
      return { path, updatedMs: stats?.mtimeMs ?? 0, size: stats?.size ?? 0 }
    })
    .sort((a, b) => b.updatedMs - a.updatedMs)
    .slice(0, limit)
}
