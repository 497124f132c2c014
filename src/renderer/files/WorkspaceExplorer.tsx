import { useEffect, useMemo, useRef, useState } from 'react'
import { SEARCH_HITS } from '../../shared/files/limits.ts'
import type { FileEntry, WorkspaceMapNode } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { isPathWithinRoot } from '../widgets/paths.ts'
import { useShownPath } from '../workbench/shown-path.ts'
import styles from './FilePane.module.css'
import { FileTree, type TreeReveal } from './FileTree.tsx'
import { SearchFootnote, TreeFilterField, TreeFootnote, TreeMessage } from './TreeParts.tsx'
import { describeUnlisted, flatRows, foldersDownTo } from './tree-model.ts'
import { compareTreeEntries } from './tree-order.ts'
import { useFolderTreeState } from './use-folder-tree.ts'
import { useNameSearch } from './use-name-search.ts'

const FLASH_MS = 2600

interface WorkspaceExplorerProps {
  node: WorkspaceMapNode
  /** The folder whose top the tree shows, when it is one. */
  root?: string
  /** Rises when files of the workspace changed. */
  refreshSignal: number
  selectedPath: string | null
  revealPath: string | null
  /** Rises with every request to reveal a path. */
  revealNonce: number
  /** A failure is shown below the tree. */
  onOpenFile: (entry: FileEntry) => Promise<void>
  onOpenFolder: (entry: FileEntry) => Promise<void>
  onReveal: (entry: FileEntry) => void
  onOpenExternal: (entry: FileEntry) => void
}

/** The drawer's tree of the active workspace, with a search through its names. */
export function WorkspaceExplorer(props: WorkspaceExplorerProps) {
  return <Explorer key={props.node.id} {...props} />
}

function Explorer({ node, refreshSignal, ...props }: WorkspaceExplorerProps) {
  const tree = useFolderTreeState()
  const { setError, refreshExpanded } = tree
  const [selectedPath, setSelectedPath] = useState(props.selectedPath)
  const [searchText, setSearchText] = useState('')
  const isSearching = searchText.trim() !== ''
  const field = useRef<HTMLInputElement>(null)
  const pathOf = useShownPath()
  const search = useNameSearch(searchText, {
    nodeId: node.id,
    changes: refreshSignal,
    pathOf,
    onFailure: setError,
    onEntered: (best) => activate(best),
  })
  const results = search.found
  const [reveal, flash] = useFlashingRow()

  const topLevel = useMemo(() => {
    const entries = [...node.folders, ...node.files].filter(({ exists }) => exists)
    // A map may name one path several times.
    const unique = new Map(entries.map((entry) => [entry.path, entry]))
    return [...unique.values()].sort(compareTreeEntries)
  }, [node])

  /** Opens the folders on the way there, and the folder itself. */
  function showInTree(folder: string): void {
    setSearchText('')
    setSelectedPath(folder)
    const top = topLevel.find(({ path }) => isPathWithinRoot(folder, path))
    if (top) {
      for (const path of [top.path, ...foldersDownTo(folder, top.path)]) tree.expand(path, true)
    }
    flash(folder)
  }
  useRevealRequest(props, showInTree)

  const seenSignal = useRef(refreshSignal)
  useEffect(() => {
    if (seenSignal.current === refreshSignal) return
    seenSignal.current = refreshSignal
    void refreshExpanded()
  }, [refreshSignal, refreshExpanded])

  const rows = useMemo(
    () => (isSearching ? flatRows(results ?? [], pathOf) : tree.rowsFrom(topLevel)),
    [isSearching, results, pathOf, tree.rowsFrom, topLevel],
  )

  async function open(entry: FileEntry): Promise<void> {
    setError(null)
    try {
      await (entry.type === 'directory' ? props.onOpenFolder : props.onOpenFile)(entry)
    } catch (error) {
      setError(errorMessage(error))
    }
  }

  function activate(entry: FileEntry): void {
    if (entry.type !== 'directory') void open(entry)
    else if (isSearching) showInTree(entry.path)
    else tree.toggleExpand(entry)
  }

  function message(): string | null {
    if (isSearching && !results) return tree.error ? null : 'Searching…'
    if (rows.length > 0) return null
    return isSearching ? 'No matches.' : 'Empty.'
  }

  const text = message()
  const unlisted = isSearching ? null : describeUnlisted(topLevel.length, node.unlisted)
  return (
    <div className={styles.pane}>
      <header className={styles.header}>
        <h2>Explorer</h2>
      </header>
      <TreeFilterField
        ref={field}
        placeholder="Search files…"
        value={searchText}
        onChange={setSearchText}
        onEnter={search.onEnter}
      />
      {text ? (
        <TreeMessage text={text} />
      ) : (
        <FileTree
          label="Workspace files"
          rows={rows}
          expanded={tree.expanded}
          loadingPaths={tree.loadingPaths}
          selectedPath={selectedPath}
          onSelect={setSelectedPath}
          showChevrons={!isSearching}
          reveal={isSearching ? null : reveal}
          field={search.isAwaited ? undefined : field}
          folder={isSearching ? undefined : props.root}
          actions={{
            onActivate: activate,
            onOpenInTab: (entry) => void open(entry),
            onReveal: props.onReveal,
            onExternal: props.onOpenExternal,
            onDropped: setError,
          }}
        />
      )}
      {unlisted && <TreeFootnote text={`The ${unlisted} entries. Search finds the others.`} />}
      {results && <SearchFootnote results={results} limit={SEARCH_HITS} />}
      {tree.error && <TreeMessage text={tree.error} isError />}
    </div>
  )
}

/** Carries each request out once, also when the drawer is opened by it or closed and opened later. */
let lastRevealed = 0

function useRevealRequest(
  { revealPath, revealNonce }: Pick<WorkspaceExplorerProps, 'revealPath' | 'revealNonce'>,
  onReveal: (path: string) => void,
): void {
  const latest = useRef(onReveal)
  latest.current = onReveal
  useEffect(() => {
    if (!revealPath || revealNonce === lastRevealed) return
    lastRevealed = revealNonce
    latest.current(revealPath)
  }, [revealPath, revealNonce])
}

function useFlashingRow(): [TreeReveal | null, (path: string) => void] {
  const [reveal, setReveal] = useState<TreeReveal | null>(null)
  useEffect(() => {
    if (!reveal?.flash) return
    const timer = setTimeout(() => setReveal({ ...reveal, flash: false }), FLASH_MS)
    return () => clearTimeout(timer)
  }, [reveal])
  const flash = (path: string) =>
    setReveal((last) => ({ path, nonce: (last?.nonce ?? 0) + 1, flash: true }))
  return [reveal, flash]
}
