import { useEffect, useRef, useState } from 'react'
import { formatTaskTimestamp } from '../../../shared/tasks/date-labels.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { personaTextColor } from '../../personas/find-persona.ts'
import { Button } from '../../widgets/Button.tsx'
import { trapDialogFocus } from '../../widgets/dialog-focus.ts'
import { useEscapeKey } from '../../widgets/escape-key.ts'
import { useFocusReturn, useKeptFocus } from '../../widgets/focus-return.ts'
import type { Say } from '../../workbench/toaster.ts'
import { taskOwner } from '../parts/TaskOwnerTag.tsx'
import { chatTip, terminalTip } from '../parts/task-button-tips.ts'
import type { OwnerOption } from '../queue/queue-view.ts'
import type { SaveTask } from '../store/task-store.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import styles from './TaskDetailsDrawer.module.css'
import { TaskFields } from './TaskFields.tsx'
import { TaskSubtasksSection } from './TaskSubtasksSection.tsx'
import { TaskNotes, TaskTags, TaskTitle } from './TaskTexts.tsx'

interface TaskDetailsDrawerProps {
  task: TaskRecord
  allTasks: readonly TaskRecord[]
  ownerOptions: readonly OwnerOption[]
  parentSupported: boolean
  queue: TaskQueue
  announce: Say
  onClose: () => void
  onOpenTask: (id: string) => void
  onOpenTerminal?: (task: TaskRecord) => void
  onOpenChat?: (task: TaskRecord) => void
}

export function TaskDetailsDrawer(props: TaskDetailsDrawerProps) {
  const { task, onClose } = props
  const drawer = useRef<HTMLDivElement>(null)

  function close(): void {
    // What is being typed is saved when its field loses the focus.
    const focused = drawer.current?.ownerDocument.activeElement
    if (drawer.current?.contains(focused ?? null)) (focused as HTMLElement).blur()
    onClose()
  }
  useEscapeKey(drawer, close)
  useFocusReturn(drawer)
  const keptFocus = useKeptFocus(drawer)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each task takes the focus anew.
  useEffect(() => drawer.current?.focus({ preventScroll: true }), [task.id])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the pointer; keys have Escape.
    <div
      className={styles.backdrop}
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) close()
      }}
    >
      <div
        ref={drawer}
        role="dialog"
        aria-label={`Task details: ${task.title}`}
        className={styles.drawer}
        {...keptFocus}
        onKeyDown={(event) => {
          if (event.key === 'Tab') trapDialogFocus(event.nativeEvent, drawer.current)
        }}
      >
        <TaskDetails key={task.id} {...props} onClose={close} />
      </div>
    </div>
  )
}

function TaskDetails(props: TaskDetailsDrawerProps) {
  const { task, allTasks, queue, announce, parentSupported, onClose, onOpenTask } = props
  const { onOpenTerminal, onOpenChat } = props
  const [savesOut, setSavesOut] = useState(0)
  const [isRefused, setRefused] = useState(false)
  const { persona } = taskOwner(task)
  const isDone = task.status === 'done'

  const save: SaveTask = async (patch, tags) => {
    setSavesOut((count) => count + 1)
    const isSaved = await queue.updateTask(task.id, patch, tags)
    setSavesOut((count) => count - 1)
    setRefused(!isSaved)
    return isSaved
  }

  return (
    <>
      <header className={styles.head}>
        <h2>Task</h2>
        <Button
          look={isDone ? 'plain' : 'primary'}
          onClick={() => void save({ status: isDone ? 'open' : 'done' })}
        >
          {isDone ? 'Reopen' : 'Mark complete'}
        </Button>
        {onOpenTerminal && (
          <Button title={terminalTip(task.project)} onClick={() => onOpenTerminal(task)}>
            ❯_ terminal
          </Button>
        )}
        {onOpenChat && persona && (
          <Button
            style={{ color: personaTextColor(persona.id) }}
            title={chatTip(persona.name)}
            onClick={() => onOpenChat(task)}
          >
            ✦ chat
          </Button>
        )}
        <Button
          look="quiet"
          aria-label="Close task details"
          className={styles.close}
          onClick={onClose}
        >
          ×
        </Button>
      </header>
      <div className={styles.body}>
        <TaskTitle task={task} save={save} />
        <TaskFields {...props} save={save} />
        {parentSupported && (
          <TaskSubtasksSection
            task={task}
            allTasks={allTasks}
            queue={queue}
            announce={announce}
            onOpenTask={onOpenTask}
          />
        )}
        <TaskNotes task={task} save={save} />
        <TaskTags task={task} save={save} />
      </div>
      <footer className={styles.foot}>
        <span>
          Created {formatTaskTimestamp(task.created_at)}
          {task.completed_at && ` · Completed ${formatTaskTimestamp(task.completed_at)}`}
        </span>
        <span role="status">{savesOut > 0 ? 'Saving…' : isRefused ? 'Not saved' : 'Saved'}</span>
      </footer>
    </>
  )
}
