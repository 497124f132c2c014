import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import { useWorkspaceDock } from '../workbench/dock-context.ts'
import { dropInto, holdsFiles } from './entry-drag.ts'
import styles from './FileTree.module.css'
import { FileTreeRow, ROW_HEIGHT, type TreeRowActions } from './FileTreeRow.tsx'
import { findTyped, treeMove } from './tree-keys.ts'
import { placesAmongSiblings, type TreeRow } from './tree-model.ts'

/** Drawn above and below what is seen, so that quick scrolling shows no gaps. */
const SPARE_ROWS = 12
const TYPING_PAUSE_MS = 600

interface ShownTreeRow extends TreeRow {
  tooltip?: string
  pinned?: boolean
}

/** A row to scroll to the middle; a new `nonce` does so again. */
export interface TreeReveal {
  path: string
  nonce: number
  flash: boolean
}

interface FileTreeProps {
  label: string
  rows: readonly ShownTreeRow[]
  expanded: ReadonlySet<string>
  loadingPaths: ReadonlySet<string>
  selectedPath: string | null
  onSelect: (path: string) => void
  /** False for the flat results of a search, where nothing expands. */
  showChevrons?: boolean
  actions: TreeRowActions
  reveal?: TreeReveal | null
  /** The path of the folder that takes what is dropped below the rows. */
  folder?: string
  /** A search field above the tree: it keeps the focus while its keys walk the rows. */
  field?: RefObject<HTMLInputElement | null>
}

const FIELD_KEYS = ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Enter']

/**
 * A tree of any length: it draws only the rows in view. The tree itself keeps the focus and names
 * its current row, since that row may be scrolled away.
 */
export function FileTree(props: FileTreeProps) {
  const { rows, expanded, loadingPaths, selectedPath, showChevrons = true, actions } = props
  const id = useId()
  const element = useRef<HTMLDivElement>(null)
  const view = useRowsInView(element)
  const { say } = useWorkspaceDock()
  const [isDropTarget, setDropTarget] = useState(false)
  /** The row of the last key or click. By index too: a file in a linked folder may have two rows. */
  const [goal, setGoal] = useState<{ path: string; index?: number } | null>(null)
  const typed = useRef({ text: '', at: 0 })
  const places = useMemo(() => placesAmongSiblings(rows), [rows])
  const current = useMemo(() => {
    const find = (path?: string | null) => rows.findIndex(({ entry }) => entry.path === path)
    if (goal?.index !== undefined && rows[goal.index]?.entry.path === goal.path) return goal.index
    const index = find(goal?.path)
    if (index >= 0) return index
    // The first result is the best one. A failed search shows none.
    return showChevrons ? find(selectedPath) : Math.min(0, rows.length - 1)
  }, [rows, goal, selectedPath, showChevrons])
  const stableActions = useStableActions(actions, (path) => {
    setGoal({ path })
    props.onSelect(path)
  })
  const clicks = useRowClicks(stableActions)
  useReveal(element, rows, props.reveal ?? null)

  function goTo(index: number): void {
    const row = rows[index]
    if (!row) return
    setGoal({ path: row.entry.path, index })
    const tree = element.current!
    const top = index * ROW_HEIGHT
    if (top < tree.scrollTop) tree.scrollTop = top
    else if (top + ROW_HEIGHT > tree.scrollTop + tree.clientHeight) {
      tree.scrollTop = top + ROW_HEIGHT - tree.clientHeight
    }
  }

  function onKeyDown(event: KeyboardEvent | globalThis.KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    const move = treeMove(event.key, event.shiftKey, {
      rows,
      index: current,
      isExpanded: ({ entry }) => showChevrons && expanded.has(entry.path),
      rowsPerPage: Math.max(1, view.count - 1),
    })
    if (move?.kind === 'go') goTo(move.index)
    else if (move) {
      const { entry } = rows[move.index]!
      if (move.kind === 'open-in-tab') stableActions.onOpenInTab(entry)
      else stableActions.onActivate(entry)
    } else if (event.key.length === 1) {
      const isPaused = event.timeStamp - typed.current.at > TYPING_PAUSE_MS
      const text = isPaused ? event.key : typed.current.text + event.key
      const found = findTyped(rows, current, text)
      // A letter that begins no row's name may be a shortcut of the screen around the tree.
      if (found < 0) return
      typed.current = { text, at: event.timeStamp }
      goTo(found)
    } else return
    event.preventDefault()
  }

  function onDrop(event: DragEvent): void {
    event.preventDefault()
    setDropTarget(false)
    if (!props.folder) return
    const folder = { path: props.folder, type: 'directory' } as const
    void dropInto(folder, event.dataTransfer, say).then(actions.onDropped)
  }

  useFieldKeys(props.field, onKeyDown, current >= 0 ? `${id}${current}` : null)
  useEffect(() => {
    const input = props.field?.current
    // The row chosen among the results of one search text means nothing among those of the next.
    const forget = () => setGoal(null)
    input?.addEventListener('input', forget)
    return () => input?.removeEventListener('input', forget)
  }, [props.field])

  const first = Math.max(0, view.first - SPARE_ROWS)
  const last = Math.min(rows.length, view.first + view.count + SPARE_ROWS)
  const drawn = Array.from({ length: Math.max(0, last - first) }, (_, index) => first + index)
  if (current >= 0 && (current < first || current >= last)) drawn.push(current)
  const keys = new Set<string>()

  return (
    <div
      ref={element}
      role="tree"
      aria-label={props.label}
      aria-activedescendant={current >= 0 ? `${id}${current}` : undefined}
      tabIndex={0}
      className={styles.tree}
      onKeyDown={(event) => event.target === element.current && onKeyDown(event)}
      onClickCapture={clicks.begin}
      onDoubleClick={clicks.onDoubleClick}
      onFocus={(event) => {
        if (event.target === element.current && current < 0 && rows[0])
          setGoal({ path: rows[0].entry.path })
      }}
      data-drop={isDropTarget || undefined}
      // A drop beside the rows must not open the file in place of the app.
      onDragOver={(event) => {
        event.preventDefault()
        setDropTarget(!!props.folder && holdsFiles(event.dataTransfer))
      }}
      onDragLeave={() => setDropTarget(false)}
      onDrop={onDrop}
    >
      <div className={styles.rows} style={{ height: rows.length * ROW_HEIGHT }}>
        {drawn.map((index) => {
          const { entry, depth, tooltip, pinned, place } = rows[index]!
          const usual = `${entry.path} ${depth}`
          const key = keys.has(usual) ? `${usual} ${index}` : usual
          keys.add(key)
          return (
            <FileTreeRow
              key={key}
              id={`${id}${index}`}
              entry={entry}
              depth={depth}
              tooltip={tooltip}
              pinned={pinned}
              place={place}
              expanded={showChevrons && expanded.has(entry.path)}
              loading={loadingPaths.has(entry.path)}
              selected={entry.path === selectedPath}
              showChevron={showChevrons}
              current={index === current}
              flash={props.reveal?.flash && props.reveal.path === entry.path}
              position={places[index]![0]}
              siblings={places[index]![1]}
              top={index * ROW_HEIGHT}
              actions={stableActions}
              onClick={clicks.onClick}
            />
          )
        })}
      </div>
    </div>
  )
}

function useFieldKeys(
  field: FileTreeProps['field'],
  onKeyDown: (event: globalThis.KeyboardEvent) => void,
  currentId: string | null,
): void {
  const latest = useRef(onKeyDown)
  latest.current = onKeyDown
  useEffect(() => {
    const input = field?.current
    const listen = (event: globalThis.KeyboardEvent) => {
      if (FIELD_KEYS.includes(event.key) && !event.isComposing) latest.current(event)
    }
    input?.addEventListener('keydown', listen)
    return () => input?.removeEventListener('keydown', listen)
  }, [field])
  useEffect(() => {
    const input = field?.current
    if (!input || !currentId) return
    input.setAttribute('aria-activedescendant', currentId)
    return () => input.removeAttribute('aria-activedescendant')
  }, [field, currentId])
}

/** Keeps the functions the same for as long as the same actions are offered, to spare rows a redraw. */
function useStableActions(actions: TreeRowActions, onSelect: (path: string) => void) {
  const latest = useRef({ actions, onSelect })
  latest.current = { actions, onSelect }
  const offered = Object.entries(actions)
    .filter(([, run]) => run)
    .map(([name]) => name)
    .join(' ')
  return useMemo(() => {
    const names = offered.split(' ') as (keyof TreeRowActions)[]
    const call = (name: keyof TreeRowActions) => (argument: never) => {
      const run = latest.current.actions[name] as ((argument: never) => void) | undefined
      run?.(argument)
    }
    const stable = Object.fromEntries(names.map((name) => [name, call(name)]))
    return {
      ...stable,
      onActivate(entry) {
        latest.current.onSelect(entry.path)
        latest.current.actions.onActivate(entry)
      },
    } as TreeRowActions
  }, [offered])
}

/**
 * A click may put another row under the pointer, as when a found folder is shown in its tree. The
 * second one of a double click then still means the row of the first.
 */
function useRowClicks(actions: TreeRowActions) {
  return useMemo(() => {
    let clicked: FileEntry | null = null
    return {
      begin(event: MouseEvent): void {
        if (event.detail < 2) clicked = null
      },
      onClick(entry: FileEntry): void {
        clicked ??= entry
        if (clicked.path === entry.path) actions.onActivate(entry)
      },
      onDoubleClick(): void {
        if (clicked) actions.onOpenInTab(clicked)
      },
    }
  }, [actions])
}

function useRowsInView(element: RefObject<HTMLDivElement | null>) {
  const [view, setView] = useState({ first: 0, count: 40 })
  useLayoutEffect(() => {
    const tree = element.current!
    const measure = () => {
      const first = Math.floor(tree.scrollTop / ROW_HEIGHT)
      const count = Math.ceil(tree.clientHeight / ROW_HEIGHT) + 1
      setView((known) =>
        known.first === first && known.count === count ? known : { first, count },
      )
    }
    const observer = new ResizeObserver(measure)
    observer.observe(tree)
    tree.addEventListener('scroll', measure, { passive: true })
    return () => {
      observer.disconnect()
      tree.removeEventListener('scroll', measure)
    }
  }, [element])
  return view
}

function useReveal(
  element: RefObject<HTMLDivElement | null>,
  rows: readonly TreeRow[],
  reveal: TreeReveal | null,
): void {
  const shown = useRef(0)
  useEffect(() => {
    if (!reveal || shown.current === reveal.nonce) return
    const index = rows.findIndex(({ entry }) => entry.path === reveal.path)
    if (index < 0) return
    shown.current = reveal.nonce
    const frame = requestAnimationFrame(() => {
      const tree = element.current
      if (tree) tree.scrollTop = index * ROW_HEIGHT - (tree.clientHeight - ROW_HEIGHT) / 2
    })
    return () => cancelAnimationFrame(frame)
  }, [element, rows, reveal])
}
