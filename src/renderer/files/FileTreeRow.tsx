import { ChevronRight } from 'lucide-react'
import { type DragEvent, type MouseEvent, memo, useState } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { classNames } from '../widgets/class-names.ts'
import { useWorkspaceDock } from '../workbench/dock-context.ts'
import { dropInto, holdsFiles, startEntryDrag } from './entry-drag.ts'
import { FileTreeIcon } from './FileTreeIcon.tsx'
import styles from './FileTreeRow.module.css'
import type { TreeAction } from './TreeActionIcon.tsx'
import { TreeActionButton } from './TreeParts.tsx'
import { describeGitStatus } from './tree-order.ts'

export const ROW_HEIGHT = 24

/** What the rows of one tree offer. A button is drawn only for an action that is given. */
export interface TreeRowActions {
  /** A click. */
  onActivate: (entry: FileEntry) => void
  /** A double click. */
  onOpenInTab: (entry: FileEntry) => void
  onTogglePin?: (entry: FileEntry) => void
  onExternal?: (entry: FileEntry) => void
  onReveal?: (entry: FileEntry) => void
  /** For folders only. */
  onTerminal?: (entry: FileEntry) => void
  onReferences?: (entry: FileEntry) => void
  /** Called after a drop with what went wrong, or null. */
  onDropped?: (failure: string | null) => void
}

interface FileTreeRowProps {
  entry: FileEntry
  depth: number
  expanded: boolean
  loading: boolean
  selected: boolean
  showChevron: boolean
  tooltip?: string
  pinned?: boolean
  /** Shown after the name: where a found entry lies, or how much of a folder is listed. */
  place?: string
  flash?: boolean
  actions: TreeRowActions
  onClick: (entry: FileEntry) => void
  /** The element's id, for the `aria-activedescendant` of the tree. */
  id?: string
  /** The keyboard is on this row: Tab then reaches its buttons. */
  current?: boolean
  /** Its place, from 1, among `siblings` entries; a long tree draws only some of them. */
  position?: number
  siblings?: number
  /** Pixels from the top of the tree, which draws only the rows in view. */
  top?: number
}

/** One entry of a tree. It belongs inside an element with the role `tree`. */
export const FileTreeRow = memo(function FileTreeRow(props: FileTreeRowProps) {
  const { entry, depth, expanded, loading, selected, pinned = false, actions } = props
  const { say } = useWorkspaceDock()
  const [isDropTarget, setDropTarget] = useState(false)
  const isFolder = entry.type === 'directory'
  const { gitStatus } = entry
  const gitLabel = describeGitStatus(gitStatus)

  function onDragOver(event: DragEvent<HTMLElement>) {
    if (!holdsFiles(event.dataTransfer)) return
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer.dropEffect = 'copy'
    setDropTarget(true)
  }

  function onDrop(event: DragEvent) {
    event.preventDefault()
    event.stopPropagation()
    setDropTarget(false)
    void dropInto(entry, event.dataTransfer, say).then(actions.onDropped)
  }

  return (
    // The tree around the rows takes the keys, and its focus names the row they act on.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    // biome-ignore lint/a11y/useFocusableInteractive: see above.
    <div
      id={props.id}
      role="treeitem"
      aria-label={[props.place ? `${entry.name} ${props.place}` : entry.name, gitLabel]
        .filter(Boolean)
        .join(', ')}
      aria-level={depth + 1}
      aria-posinset={props.position}
      aria-setsize={props.siblings}
      aria-selected={selected}
      aria-expanded={isFolder && props.showChevron ? expanded : undefined}
      aria-busy={loading || undefined}
      title={visibleSigns(props.tooltip ?? entry.path)}
      className={classNames(
        'vs-tree-row',
        isFolder ? 'is-dir' : 'is-file',
        selected && 'is-selected',
        props.flash && 'is-reveal-flash',
        isDropTarget && 'is-drop-target',
        gitStatus && `has-git-status git-${gitStatus}`,
        styles.row,
      )}
      data-current={props.current || undefined}
      style={{
        paddingLeft: 8 + 14 * depth,
        ...(props.top !== undefined && { position: 'absolute', top: props.top }),
      }}
      draggable
      onDragStart={(event) => startEntryDrag(entry, event.dataTransfer)}
      onDragEnter={onDragOver}
      onDragOver={onDragOver}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node)) setDropTarget(false)
      }}
      onDrop={onDrop}
      onClick={() => props.onClick(entry)}
    >
      {props.showChevron && (
        <ChevronRight
          size={14}
          aria-hidden="true"
          className={classNames(
            isFolder && 'has-chevron',
            expanded && 'is-open',
            loading && 'is-loading',
            styles.chevron,
          )}
        />
      )}
      <FileTreeIcon entry={entry} expanded={expanded} />
      <span className={classNames(entry.name.startsWith('.') && 'is-dotfile', styles.name)}>
        {entry.name}
      </span>
      {props.place && (
        <span className={styles.place}>
          <bdi>{props.place}</bdi>
        </span>
      )}
      {gitLabel && (
        <span role="img" aria-label={gitLabel} title={gitLabel} className={styles.dot} />
      )}
      <RowActions {...props} pinned={pinned} />
    </div>
  )
})

function RowActions({ entry, pinned, actions, current }: FileTreeRowProps) {
  const buttons: [TreeAction, string, string, ((entry: FileEntry) => void) | undefined][] = [
    pinned
      ? ['pin', 'Unpin', 'Unpin', actions.onTogglePin]
      : ['pin', 'Pin to this node', 'Pin', actions.onTogglePin],
    ['external', 'Open in external editor', 'External', actions.onExternal],
    ['reveal', 'Reveal in Finder', 'Reveal', actions.onReveal],
    [
      'terminal',
      'Open terminal here',
      'Terminal',
      entry.type === 'directory' ? actions.onTerminal : undefined,
    ],
    ['references', 'Find references', 'References', actions.onReferences],
  ]
  const offered = buttons.filter(([, , , run]) => run)
  if (offered.length === 0) return null
  const stop = (event: MouseEvent) => event.stopPropagation()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps double presses from opening the row.
    <span
      className={classNames('vs-tree-row-actions', styles.actions)}
      data-pinned={pinned || undefined}
      onDoubleClick={stop}
    >
      {offered.map(([action, tooltip, label, run]) => (
        <TreeActionButton
          key={action}
          action={action}
          tooltip={tooltip}
          label={label}
          pressed={action === 'pin' ? pinned : undefined}
          tabIndex={current ? 0 : -1}
          onClick={() => run?.(entry)}
        />
      ))}
    </span>
  )
}
