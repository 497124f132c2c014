import { dequal } from 'dequal'
import type { FileEntry } from '../../shared/files/types.ts'
import { searchForm } from '../../shared/search-form.ts'
import { isPathWithinRoot } from '../widgets/paths.ts'
import type { PathOf } from '../workbench/shown-path.ts'
import { compareTreeEntries } from './tree-order.ts'

export interface TreeRow {
  entry: FileEntry
  depth: number
  /** Shown after the name: where a found entry lies, or how much of a folder is listed. */
  place?: string
}

interface FolderTree {
  expanded: ReadonlySet<string>
  /** What was listed so far, kept while a folder is closed. */
  children: ReadonlyMap<string, readonly FileEntry[]>
  /** How many entries of a listed folder were left out. */
  unlisted: ReadonlyMap<string, number>
  loadingPaths: ReadonlySet<string>
  error: string | null
}

export const EMPTY_TREE: FolderTree = {
  expanded: new Set(),
  children: new Map(),
  unlisted: new Map(),
  loadingPaths: new Set(),
  error: null,
}

export type TreeChange =
  | { kind: 'opened'; path: string }
  | { kind: 'closed'; path: string }
  | { kind: 'loading'; paths: readonly string[] }
  | { kind: 'loaded'; path: string; listing: readonly FileEntry[] }
  | { kind: 'vanished'; path: string }
  | { kind: 'settled'; paths: readonly string[] }
  | { kind: 'failed'; message: string | null }

function added<T>(set: ReadonlySet<T>, items: readonly T[]): ReadonlySet<T> {
  return items.every((item) => set.has(item)) ? set : new Set([...set, ...items])
}

function removed<T>(set: ReadonlySet<T>, items: readonly T[]): ReadonlySet<T> {
  if (!items.some((item) => set.has(item))) return set
  const rest = new Set(set)
  for (const item of items) rest.delete(item)
  return rest
}

export function changeTree(tree: FolderTree, change: TreeChange): FolderTree {
  switch (change.kind) {
    case 'opened':
      return { ...tree, expanded: added(tree.expanded, [change.path]) }
    case 'closed':
      return { ...tree, expanded: removed(tree.expanded, [change.path]) }
    case 'loading':
      return { ...tree, loadingPaths: added(tree.loadingPaths, change.paths) }
    case 'loaded': {
      const { path, listing } = change
      const [listed, cut] = [orderedChildren(listing), listing[0]?.unlisted ?? 0]
      const isKnown = dequal(listed, tree.children.get(path)) && cut === tree.unlisted.get(path)
      if (isKnown) return tree
      return {
        ...tree,
        children: new Map(tree.children).set(path, listed),
        unlisted: new Map(tree.unlisted).set(path, cut),
      }
    }
    case 'vanished': {
      const children = new Map(tree.children)
      const gone = [...children.keys(), change.path].filter((path) =>
        isPathWithinRoot(path, change.path),
      )
      for (const path of gone) children.delete(path)
      return { ...tree, children, expanded: removed(tree.expanded, gone) }
    }
    case 'settled': {
      const loadingPaths = removed(tree.loadingPaths, change.paths)
      return loadingPaths === tree.loadingPaths ? tree : { ...tree, loadingPaths }
    }
    case 'failed':
      return { ...tree, error: change.message }
  }
}

/** A listing begins with the folder itself, by its real path: a linked folder has another one. */
export function orderedChildren([, ...children]: readonly FileEntry[]): readonly FileEntry[] {
  return children.sort(compareTreeEntries)
}

export function rowsFrom(entries: readonly FileEntry[], tree: FolderTree, depth = 0): TreeRow[] {
  const rows: TreeRow[] = []
  const addLevel = (level: readonly FileEntry[], levelDepth: number) => {
    for (const entry of level) {
      if (entry.type !== 'directory' || !tree.expanded.has(entry.path)) {
        rows.push({ entry, depth: levelDepth })
        continue
      }
      const children = tree.children.get(entry.path) ?? []
      const place = describeUnlisted(children.length, tree.unlisted.get(entry.path))
      rows.push({ entry, depth: levelDepth, ...(place && { place }) })
      addLevel(children, levelDepth + 1)
    }
  }
  addLevel(entries, depth)
  return rows
}

/** Null when the list is whole. */
export function describeUnlisted(listed: number, unlisted = 0): string | null {
  if (unlisted === 0) return null
  return `first ${listed.toLocaleString('en')} of ${(listed + unlisted).toLocaleString('en')}`
}

/** The folders between `root` and `path`, outermost first, `path` itself included. */
export function foldersDownTo(path: string, root: string): string[] {
  if (path === root || !isPathWithinRoot(path, root)) return []
  const start = root.replace(/[\\/]$/, '').length
  const ends = [...path.slice(start + 1).matchAll(/[\\/]|$/g)].map((match) => match.index)
  return ends.map((end) => path.slice(0, start + 1 + end))
}

/** Found entries in a flat list; each says where it lies, since names repeat. */
export function flatRows(entries: readonly FileEntry[], pathOf: PathOf) {
  return entries.map((entry) => {
    const path = pathOf(entry)
    const place = path.slice(0, -entry.name.length).replace(/[\\/]$/, '')
    return { entry, depth: 0, tooltip: path, place }
  })
}

export function filterEntries(
  pool: readonly FileEntry[],
  filter: string,
  pathOf: PathOf,
): FileEntry[] {
  const wanted = searchForm(filter.trim())
  return pool.filter((entry) => searchForm(`${entry.name} ${pathOf(entry)}`).includes(wanted))
}

/** For each row its place, from 1, among the entries of its folder, and how many those are. */
export function placesAmongSiblings(
  rows: readonly TreeRow[],
): [position: number, siblings: number][] {
  const places: [number, number][] = new Array(rows.length)
  /** The rows of each folder on the way down to the current one, by depth. */
  const open: number[][] = []
  const closeBelow = (depth: number) => {
    for (const level of open.splice(depth)) {
      for (const [index, row] of level.entries()) places[row] = [index + 1, level.length]
    }
  }
  for (const [index, { depth }] of rows.entries()) {
    closeBelow(depth + 1)
    if (open.length <= depth) open.push([])
    open[depth]!.push(index)
  }
  closeBelow(0)
  return places
}
