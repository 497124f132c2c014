import { join } from 'node:path'
import type { FileEntry } from '../../shared/files/types.ts'
import { searchForm } from '../../shared/search-form.ts'
import { readFolder } from '../application/storage/files.ts'
import { byText, type createEntries, shouldSkipEntry } from './file-entries.ts'

/** A folder to be searched. `way` is its path as the operator reads it: empty, or ending in a slash. */
interface SearchedFolder {
  path: string
  way: string
}

export type SearchNames = (
  starts: readonly SearchedFolder[],
  query: string,
  limits: { hits: number; milliseconds: number },
) => Promise<{
  /** Folders first, then by path. */
  entries: FileEntry[]
  /** Time was up before every folder had been looked at. */
  isCut: boolean
}>

/** Meant for a thread of its own: it holds that up until the search has ended. */
export function createNameSearch(entries: ReturnType<typeof createEntries>): SearchNames {
  return async (starts, query, limits) => {
    const reader = entries.reader(limits.milliseconds / 2)
    const wanted = searchForm(query)
    const hits = new Set<string>()
    const end = performance.now() + limits.milliseconds
    // Level by level, or what lies deep in the first folder would fill the list.
    const folders = starts.map(({ path, way }) => ({ path, way: searchForm(way) }))
    let isCut = false
    for (const { path: folder, way } of folders) {
      if (hits.size >= limits.hits) break
      isCut = performance.now() > end
      if (isCut) break
      for (const child of readFolder(folder)) {
        if (shouldSkipEntry(child.name)) continue
        const name = searchForm(child.name)
        const isFolder = child.isDirectory()
        const isHit = `${name} ${way}${name}`.includes(wanted)
        if (!isHit && !isFolder) continue
        const path = join(folder, child.name)
        const hidden = reader.isHidden(path, isFolder)
        if (hidden instanceof Promise ? await hidden : hidden) continue
        if (isHit && hits.size < limits.hits) hits.add(path)
        if (isFolder) folders.push({ path, way: `${way}${name}/` })
      }
    }
    const found = await Promise.all([...hits].map((path) => reader.safeEntry(path)))
    return { entries: found.sort(foldersFirst), isCut }
  }
}

function foldersFirst(a: FileEntry, b: FileEntry): number {
  return Number(b.type === 'directory') - Number(a.type === 'directory') || byText(a.rel, b.rel)
}
