import { searchForm } from '../../shared/search-form.ts'
import type { TreeRow } from './tree-model.ts'

type TreeMove =
  | { kind: 'go'; index: number }
  | { kind: 'toggle'; index: number }
  | { kind: 'activate'; index: number }
  | { kind: 'open-in-tab'; index: number }

interface TreeView {
  rows: readonly TreeRow[]
  /** The keyboard's row; -1 before the first key. */
  index: number
  isExpanded: (row: TreeRow) => boolean
  rowsPerPage: number
}

/** What a key does in a tree, or null when it isn't the tree's. */
export function treeMove(
  key: string,
  shift: boolean,
  { rows, index, isExpanded, rowsPerPage }: TreeView,
): TreeMove | null {
  const last = rows.length - 1
  const go = (to: number): TreeMove => ({ kind: 'go', index: Math.min(Math.max(to, 0), last) })
  const row = rows[index]
  if (last < 0) return null
  switch (key) {
    case 'ArrowDown':
      return go(index + 1)
    case 'ArrowUp':
      return go(index - 1)
    case 'PageDown':
      return go(index + rowsPerPage)
    case 'PageUp':
      return go(index - rowsPerPage)
    case 'Home':
      return go(0)
    case 'End':
      return go(last)
  }
  if (!row) return null
  const isFolder = row.entry.type === 'directory'
  switch (key) {
    case 'ArrowRight':
      if (!isFolder) return null
      if (!isExpanded(row)) return { kind: 'toggle', index }
      return (rows[index + 1]?.depth ?? 0) > row.depth ? go(index + 1) : null
    case 'ArrowLeft': {
      if (isFolder && isExpanded(row)) return { kind: 'toggle', index }
      const parent = rows.slice(0, index).findLastIndex(({ depth }) => depth < row.depth)
      return parent < 0 ? null : go(parent)
    }
    case 'Enter':
    case ' ':
      return { kind: shift ? 'open-in-tab' : 'activate', index }
  }
  return null
}

/** The next row whose name begins with what was typed; the current one counts while more is typed. */
export function findTyped(rows: readonly TreeRow[], index: number, typed: string): number {
  const wanted = searchForm(typed)
  const start = Math.max(index, 0) + (typed.length === 1 ? 1 : 0)
  for (let step = 0; step < rows.length; step += 1) {
    const at = (start + step) % rows.length
    if (searchForm(rows[at]!.entry.name).startsWith(wanted)) return at
  }
  return -1
}
