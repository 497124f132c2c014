import { useState } from 'react'
import type { FileEntry, WorkspaceMapNode } from '../../../shared/files/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { FileTree } from '../../files/FileTree.tsx'
import { TreeMessage } from '../../files/TreeParts.tsx'
import { useFolderTreeState } from '../../files/use-folder-tree.ts'
import { useShownPath } from '../../workbench/shown-path.ts'
import { useStore } from '../../workbench/store.ts'
import { useConstellation } from '../constellation-context.ts'
import {
  entriesOf,
  makeRecentFileEntry,
  recentEntryToFolderEntry,
  storedContext,
} from '../workbench-context.ts'
import type { DockPosition } from './dock-tabs.ts'
import { useEntryActions } from './use-entry-actions.ts'
import styles from './WorkbenchNodeTab.module.css'

const SECTIONS = [
  ['folders', 'Folders'],
  ['files', 'Important Files'],
  ['workflows', 'Workflows'],
  ['logs', 'Logs'],
  ['prompts', 'Prompts / Skills'],
] as const

interface WorkbenchNodeTabProps {
  node: WorkspaceMapNode
  position: DockPosition
}

/** What the workspace map knows of a node, and what the operator opened and pinned there. */
export function WorkbenchNodeTab({ node, position }: WorkbenchNodeTabProps) {
  const recent = useStore(storedContext, (all) => entriesOf(all.recentByNode, node.id))
  const pinned = useStore(storedContext, (all) => entriesOf(all.pinnedByNode, node.id))
  const tree = useFolderTreeState()
  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const shared = { node, position, tree, selectedPath, onSelect: setSelectedPath }
  const pinnedPaths = new Set(pinned.map(({ path }) => path))
  const section = (title: string, entries: readonly FileEntry[]) => (
    <NodeSection
      key={title}
      {...shared}
      title={title}
      entries={entries}
      pinnedPaths={pinnedPaths}
    />
  )

  return (
    <section aria-label={`Node ${node.label}`} className={styles.node}>
      <header>
        <span className={styles.id}>{node.id}</span>
        <h2>{node.label}</h2>
        <p>{node.summary || 'Mapped workspace node.'}</p>
      </header>
      {node.safeActions.length > 0 && (
        <div>
          <h3>Safe Actions</h3>
          <ul className={styles.chips}>
            {node.safeActions.map((action) => (
              <li key={action}>{action}</li>
            ))}
          </ul>
        </div>
      )}
      {pinned.length > 0 && section('Pinned', pinned.map(recentEntryToFolderEntry))}
      {recent.length > 0 && section('Recent', recent.map(recentEntryToFolderEntry))}
      {SECTIONS.map(([list, title]) =>
        section(
          title,
          node[list].filter(({ exists }) => exists),
        ),
      )}
      {tree.error && <TreeMessage text={tree.error} isError />}
    </section>
  )
}

interface NodeSectionProps extends WorkbenchNodeTabProps {
  title: string
  entries: readonly FileEntry[]
  pinnedPaths: ReadonlySet<string>
  tree: ReturnType<typeof useFolderTreeState>
  selectedPath: string | null
  onSelect: (path: string) => void
}

function NodeSection(props: NodeSectionProps) {
  const { node, position, title, entries, pinnedPaths, tree, selectedPath, onSelect } = props
  const { rememberOpen, togglePin } = useConstellation()
  const actions = useEntryActions(position)
  const pathOf = useShownPath()
  const rows = tree.rowsFrom(entries).map((row) => ({
    ...row,
    pinned: pinnedPaths.has(row.entry.path),
    tooltip: reasonFor(row.entry, pathOf(row.entry)),
  }))

  async function openFile(entry: FileEntry): Promise<void> {
    try {
      await actions.onOpenFile(entry)
      rememberOpen(makeRecentFileEntry(entry), node.id)
    } catch (error) {
      tree.setError(errorMessage(error))
    }
  }

  function openInTab(entry: FileEntry): void {
    if (entry.type !== 'directory') return void openFile(entry)
    actions.onOpenFolder(entry)
    rememberOpen(makeRecentFileEntry(entry), node.id)
  }

  return (
    <div>
      <h3>{title}</h3>
      {rows.length === 0 ? (
        <p className={styles.none}>No mapped entries exist on disk.</p>
      ) : (
        <div className={styles.entries}>
          <FileTree
            label={title}
            rows={rows}
            expanded={tree.expanded}
            loadingPaths={tree.loadingPaths}
            selectedPath={selectedPath}
            onSelect={onSelect}
            actions={{
              onActivate: (entry) =>
                entry.type === 'directory' ? tree.toggleExpand(entry) : void openFile(entry),
              onOpenInTab: openInTab,
              onTogglePin: (entry) => togglePin(node.id, makeRecentFileEntry(entry)),
              onExternal: actions.onOpenExternal,
              onReveal: actions.onReveal,
              onTerminal: actions.onOpenTerminal,
              onReferences: actions.onSearchReferences,
              onDropped: tree.setError,
            }}
          />
        </div>
      )}
    </div>
  )
}

function reasonFor(entry: FileEntry & { why?: string }, place: string): string | undefined {
  return entry.why ? `${place}: ${entry.why}` : undefined
}
