import { Folder } from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isGone } from '../../shared/failure.ts'
import { FOLDER_NODE, FOLDER_SEARCH_HITS } from '../../shared/files/limits.ts'
import type { FileEntry } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { kelvoOS } from '../bridge.ts'
import { isPathWithinRoot, pathWithin } from '../widgets/paths.ts'
import { type PathOf, useShownPath } from '../workbench/shown-path.ts'
import styles from './FilePane.module.css'
import { FileTree, type TreeReveal } from './FileTree.tsx'
import {
  SearchFootnote,
  TreeActionButton,
  TreeFilterField,
  TreeFootnote,
  TreeMessage,
} from './TreeParts.tsx'
import { describeUnlisted, flatRows, foldersDownTo, orderedChildren } from './tree-model.ts'
import { useFolderTreeState } from './use-folder-tree.ts'
import { useNameSearch } from './use-name-search.ts'

type EntryAction = (entry: FileEntry) => void

interface FolderTreePanelProps {
  root: FileEntry
  /** A failure is shown below the tree. */
  onOpenFile: (entry: FileEntry) => Promise<void>
  onOpenFolder?: (entry: FileEntry) => Promise<void> | void
  onOpenExternal?: EntryAction
  onReveal?: EntryAction
  onOpenTerminal?: EntryAction
  onSearchReferences?: EntryAction
}

/** One folder as a tab: its tree, kept up to date, and a filter over all below it. */
export function FolderTreePanel(props: FolderTreePanelProps) {
  return <FolderPane key={props.root.path} {...props} />
}

function FolderPane(props: FolderTreePanelProps) {
  const { root, onOpenFile, onOpenFolder } = props
  const tree = useFolderTreeState()
  const [entries, setEntries] = useState<readonly FileEntry[] | null>(null)
  const [unlisted, setUnlisted] = useState<number>()
  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const [filter, setFilter] = useState('')
  const [reveal, setReveal] = useState<TreeReveal | null>(null)
  const reloads = useReloadsOf(root.path)
  const isFiltering = filter.trim() !== ''
  const field = useRef<HTMLInputElement>(null)
  const place = useShownPath()(root)
  const pathOf: PathOf = useCallback(
    ({ path, rel }) => pathWithin(root.path, path) ?? rel,
    [root.path],
  )
  const { setError, refreshExpanded } = tree
  const search = useNameSearch(filter, {
    nodeId: FOLDER_NODE + root.path,
    pathOf,
    onFailure: setError,
    changes: reloads,
    onEntered: (best) => activate(best),
  })
  const results = search.found

  useEffect(() => {
    let isCurrent = true
    setError(null)
    kelvoOS
      .browseWorkspace(root.path, 1)
      .then((listing) => {
        if (!isCurrent) return
        setEntries(orderedChildren(listing))
        setUnlisted(listing[0]?.unlisted)
      })
      .catch((error) => {
        if (!isCurrent) return
        setError(errorMessage(error))
        setEntries((known) => (isGone(error) ? [] : (known ?? [])))
      })
    if (reloads > 0) void refreshExpanded()
    return () => {
      isCurrent = false
    }
  }, [root.path, reloads, setError, refreshExpanded])

  const rows = useMemo(() => {
    if (!isFiltering) return tree.rowsFrom(entries ?? [])
    return flatRows(results ?? [], pathOf)
  }, [isFiltering, tree.rowsFrom, entries, results, pathOf])

  async function openFile(entry: FileEntry): Promise<void> {
    setError(null)
    try {
      await onOpenFile(entry)
    } catch (error) {
      setError(errorMessage(error))
    }
  }

  function showInTree(folder: FileEntry): void {
    setFilter('')
    for (const path of foldersDownTo(folder.path, root.path)) tree.expand(path)
    setSelectedPath(folder.path)
    setReveal({ path: folder.path, nonce: (reveal?.nonce ?? 0) + 1, flash: false })
  }

  function activate(entry: FileEntry): void {
    if (entry.type !== 'directory') void openFile(entry)
    else if (isFiltering) showInTree(entry)
    else tree.toggleExpand(entry)
  }

  function openInTab(entry: FileEntry): void {
    if (entry.type !== 'directory') void openFile(entry)
    else if (onOpenFolder) void onOpenFolder(entry)
    else tree.toggleExpand(entry)
  }

  function message(): string | null {
    if (isFiltering && !results) return tree.error ? null : 'Filtering…'
    if (!isFiltering && !entries) return 'Loading folder…'
    if (rows.length > 0 || tree.error) return null
    return isFiltering ? 'No matches.' : 'Empty folder.'
  }

  const text = message()
  const cut = isFiltering ? null : describeUnlisted(entries?.length ?? 0, unlisted)
  return (
    <section className={styles.pane} aria-label={`Folder ${root.name}`}>
      <header className={styles.header} title={visibleSigns(root.path)}>
        <Folder size={15} className={styles.folder} aria-hidden="true" />
        <strong>{root.name}</strong>
        {place !== root.name && (
          <span className={styles.rel}>
            <bdi>{place}</bdi>
          </span>
        )}
        <RootActions {...props} />
      </header>
      <TreeFilterField
        ref={field}
        placeholder="Filter folder…"
        value={filter}
        onChange={setFilter}
        onEnter={search.onEnter}
      />
      {text ? (
        <TreeMessage text={text} />
      ) : (
        <FileTree
          label={root.name}
          rows={rows}
          expanded={tree.expanded}
          loadingPaths={tree.loadingPaths}
          selectedPath={selectedPath}
          onSelect={setSelectedPath}
          showChevrons={!isFiltering}
          reveal={isFiltering ? null : reveal}
          field={search.isAwaited ? undefined : field}
          folder={isFiltering ? undefined : root.path}
          actions={{
            onActivate: activate,
            onOpenInTab: openInTab,
            onExternal: props.onOpenExternal,
            onReveal: props.onReveal,
            onTerminal: props.onOpenTerminal,
            onReferences: props.onSearchReferences,
            onDropped: setError,
          }}
        />
      )}
      {results && <SearchFootnote results={results} limit={FOLDER_SEARCH_HITS} />}
      {cut && <TreeFootnote text={`The ${cut} entries.`} />}
      {tree.error && <TreeMessage text={tree.error} isError />}
    </section>
  )
}

function RootActions({ root, ...props }: FolderTreePanelProps) {
  const actions = [
    ['terminal', 'Open terminal in this folder', 'Terminal', props.onOpenTerminal],
    ['reveal', 'Reveal folder in Finder', 'Reveal', props.onReveal],
    ['external', 'Open folder in external editor', 'External', props.onOpenExternal],
    ['references', 'Find references to this folder', 'References', props.onSearchReferences],
  ] as const
  return (
    <span className={styles.headerActions}>
      {actions.map(
        ([action, tooltip, label, run]) =>
          run && (
            <TreeActionButton
              key={action}
              action={action}
              tooltip={tooltip}
              label={label}
              onClick={() => run(root)}
            />
          ),
      )}
    </span>
  )
}

/** Rises with every change on disk that the tree of a folder may show. */
function useReloadsOf(root: string): number {
  const [reloads, setReloads] = useState(0)
  useEffect(() => {
    const reload = (changed: string) => {
      if (isPathWithinRoot(changed, root) || isPathWithinRoot(root, changed)) {
        setReloads((count) => count + 1)
      }
    }
    const ends = [
      kelvoOS.onWorkspaceFilesChanged((change) => {
        const changed = change.folder ?? change.path
        if (change.root && changed) reload(changed)
      }),
      kelvoOS.onGitMarksRead(reload),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [root])
  return reloads
}
