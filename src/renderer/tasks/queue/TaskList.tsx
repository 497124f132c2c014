import { type KeyboardEvent, type Ref, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { Virtualizer } from 'virtua'
import { isTypingTarget } from '../../../shared/application/held-keys.ts'
import { cycleTaskPriority } from '../../../shared/tasks/order.ts'
import { TASK_QUEUE_LANE_INFO } from '../../../shared/tasks/queue-lanes.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { ListItem } from '../../widgets/ListItem.tsx'
import { useStableActions } from '../../widgets/stable-actions.ts'
import { forgetOnceSaved } from '../parts/kept-notes.ts'
import { useStrikeThrough } from '../parts/strike.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import type { OwnerOption, TaskFamily } from './queue-view.ts'
import { nextStatus, rowKeyAction } from './row-keys.ts'
import styles from './TaskList.module.css'
import { TaskQueueRow } from './TaskQueueRow.tsx'
import type { TaskRowActions } from './task-row-actions.ts'
import { useQueueLanes } from './use-queue-lanes.ts'
import { useRowFocus } from './use-row-focus.ts'

export interface TaskListHandle {
  focusEnd: (end: 'first' | 'last') => void
  /** Focuses the row that had the focus last, else the first one. */
  focusCurrent: () => void
  revealRow: (id: string) => void
}

interface TaskListProps extends TaskFamily {
  ref: Ref<TaskListHandle>
  /** The open tasks that the filters leave, and the one that is written in. */
  tasks: readonly TaskRecord[]
  queue: TaskQueue
  ownerOptions: readonly OwnerOption[]
  todayKey: string
  tomorrowKey: string
  selected: ReadonlySet<string>
  onToggleSelect: (id: string) => void
  onClearSelection: () => void
  /** Called with the task whose title or notes are being typed; null once the focus has left them. */
  onWriteIn: (task: TaskRecord | null) => void
  onOpenDetail: (id: string) => void
  onOpenTerminal: (task: TaskRecord) => void
  onOpenChat: (task: TaskRecord) => void
}

/** A row's title while it is changed, and its notes with the buttons that save or drop them. */
const EDITORS = 'input[type="text"], :has(> textarea) *'
/** A guess for rows that were never drawn: a title and a line of chips. */
const ROW_HEIGHT = 67

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids)
  if (!next.delete(id)) next.add(id)
  return next
}

function rowIdOf(element: Element): string | undefined {
  return element.closest<HTMLElement>('[data-task-row]')?.dataset.taskRow
}

/** The open tasks in their lanes. Only the rows in view are drawn, and those that are worked in. */
export function TaskList(props: TaskListProps) {
  const { tasks, queue, ownerOptions, selected, todayKey, tomorrowKey, rollups, titles } = props
  const { updateTask, completeTask } = queue
  const scroller = useRef<HTMLElement>(null)
  const duePopTrigger = useRef<HTMLElement>(null)
  const [editingRow, setEditingRow] = useState<string | null>(null)
  const [notesOpen, setNotesOpen] = useState<ReadonlySet<string>>(new Set())
  const [duePopRow, setDuePopRow] = useState<string | null>(null)
  const { striking, strike } = useStrikeThrough((task) => void completeTask(task))

  const { lanes, currentOf, hold } = useQueueLanes(tasks, todayKey)
  const items = useMemo(
    () => lanes.flatMap(({ lane, rows }) => [{ lane, count: rows.length }, ...rows]),
    [lanes],
  )
  const order = useMemo(() => lanes.flatMap(({ rows }) => rows.map(({ task }) => task.id)), [lanes])
  const positions = useMemo(
    () => new Map(items.map((item, at) => ['task' in item ? item.task.id : item.lane, at])),
    [items],
  )
  const focus = useRowFocus(order, scroller)
  useImperativeHandle(props.ref, () => ({
    focusEnd: (end) => focus.focusRow(end === 'first' ? order[0] : order.at(-1)),
    focusCurrent: () => focus.focusRow(focus.focusedRow ?? order[0]),
    revealRow: focus.revealRow,
  }))

  function endEdit(id: string | null): void {
    if (id !== null) focus.takeBackFocus(id)
    setEditingRow(null)
  }

  function toggleNotes(id: string): void {
    if (notesOpen.has(id)) focus.takeBackFocus(id)
    setNotesOpen(toggled(notesOpen, id))
  }

  function onKeyDown(event: KeyboardEvent, task: TaskRecord): void {
    const target = event.target as HTMLElement
    const action = rowKeyAction(event.nativeEvent)
    if (!action || isTypingTarget(target) || target.closest('[role="dialog"]')) return
    if (action === 'clear-selection' && !selected.size) return
    event.preventDefault()
    const acts: Record<typeof action, () => void> = {
      'clear-selection': props.onClearSelection,
      next: () => focus.move(task.id, 1),
      previous: () => focus.move(task.id, -1),
      select: () => props.onToggleSelect(task.id),
      details: () => props.onOpenDetail(task.id),
      edit: () => setEditingRow(task.id),
      complete: () => strike(task),
      'cycle-status': () => void updateTask(task.id, { status: nextStatus(task.status) }),
      today: () => void updateTask(task.id, { due: todayKey }),
      tomorrow: () => void updateTask(task.id, { due: tomorrowKey }),
      'cycle-priority': () => actions.onCyclePriority(task, event.shiftKey),
    }
    acts[action]()
  }

  const actions = useStableActions<TaskRowActions>({
    registerRef: focus.registerRef,
    onFocusRow: focus.setFocusedRow,
    onKeyDown,
    onToggleSelect: props.onToggleSelect,
    onComplete: strike,
    onStartEdit: setEditingRow,
    onCommitEdit(task, typed) {
      endEdit(task.id)
      const title = typed.trim()
      if (title && title !== task.title) void updateTask(task.id, { title })
    },
    onCancelEdit: () => endEdit(editingRow),
    onToggleNotes: toggleNotes,
    async onSaveNotes(task, typed) {
      toggleNotes(task.id)
      const forget = forgetOnceSaved(task.id)
      const notes = typed.trim()
      const isSaved = notes === task.notes.trim() || (await updateTask(task.id, { notes }))
      if (isSaved) forget()
    },
    onCyclePriority: (task, reverse) =>
      void updateTask(task.id, { priority: cycleTaskPriority(task.priority, reverse) }),
    onReassign(task, memberId) {
      const name = ownerOptions.find(({ id }) => id === memberId)?.name ?? null
      void updateTask(task.id, { assignee_id: memberId || null, assignee_name: name })
    },
    onSetStatus: (task, status) =>
      void (status === 'done' ? completeTask(task) : updateTask(task.id, { status })),
    onSetDue(task, due) {
      setDuePopRow(null)
      void updateTask(task.id, { due })
    },
    onOpenDuePop(opener, id) {
      duePopTrigger.current = opener
      setDuePopRow(duePopRow === id ? null : id)
    },
    onCloseDuePop: () => setDuePopRow(null),
    onOpenDetail: props.onOpenDetail,
    onOpenTerminal: props.onOpenTerminal,
    onOpenChat: props.onOpenChat,
  })

  const workedIn = [focus.focusedRow, editingRow, duePopRow, ...notesOpen, ...striking]
  const keptMounted = [...new Set(workedIn)]
    .flatMap((id) => (id === null ? [] : (positions.get(id) ?? [])))
    .sort((a, b) => a - b)
  const tabbable = focus.focusedRow ?? order[0]

  return (
    <section
      ref={scroller}
      aria-label="Open tasks"
      className={styles.list}
      onFocus={({ target }) => {
        const id = rowIdOf(target)
        hold(id)
        const writtenIn = target.matches(EDITORS) && tasks.find((task) => task.id === id)
        props.onWriteIn(writtenIn || null)
      }}
      onBlur={({ relatedTarget, currentTarget }) => {
        // A window that comes back to the front gives the focus to the same field.
        const isInFront = currentTarget.ownerDocument.hasFocus()
        if (!isInFront || currentTarget.contains(relatedTarget)) return
        hold(undefined)
        props.onWriteIn(null)
      }}
    >
      <Virtualizer
        as="ul"
        item={ListItem}
        scrollRef={scroller}
        data={items}
        itemSize={ROW_HEIGHT}
        keepMounted={keptMounted}
      >
        {(item) => {
          if (!('task' in item)) {
            return (
              <h3 key={item.lane} className={styles.lane} data-lane={item.lane}>
                {TASK_QUEUE_LANE_INFO[item.lane].label} <span>{item.count}</span>
              </h3>
            )
          }
          const { depth, orphanParentId } = item
          const task = currentOf(item.task)
          const { id } = task
          return (
            <TaskQueueRow
              key={id}
              task={task}
              depth={depth}
              rollup={rollups.get(id)}
              orphanParentTitle={
                orphanParentId ? (titles.get(orphanParentId) ?? 'parent task') : undefined
              }
              todayKey={todayKey}
              tomorrowKey={tomorrowKey}
              ownerOptions={ownerOptions}
              selected={selected.has(id)}
              editing={editingRow === id}
              notesOpen={notesOpen.has(id)}
              duePopOpen={duePopRow === id}
              tabbable={tabbable === id}
              striking={striking.has(id)}
              duePopTriggerRef={duePopTrigger}
              {...actions}
            />
          )
        }}
      </Virtualizer>
    </section>
  )
}
