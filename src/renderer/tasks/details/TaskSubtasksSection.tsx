import { useState } from 'react'
import { compareText } from '../../../shared/compare.ts'
import { dueDayLabel } from '../../../shared/tasks/date-labels.ts'
import { taskOwnerLabel } from '../../../shared/tasks/owners.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import type { Say } from '../../workbench/toaster.ts'
import { DoneButton } from '../parts/DoneButton.tsx'
import { TaskTitleComposer } from '../parts/TaskTitleComposer.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'
import styles from './TaskDetailsDrawer.module.css'

interface TaskSubtasksSectionProps {
  task: TaskRecord
  allTasks: readonly TaskRecord[]
  queue: TaskQueue
  announce: Say
  onOpenTask: (id: string) => void
}

/** Unfinished subtasks first, and the soonest due on top. */
function subtasksOf(task: TaskRecord, allTasks: readonly TaskRecord[]): TaskRecord[] {
  const isDone = ({ status }: TaskRecord) => Number(status === 'done')
  return allTasks
    .filter(({ parent_task_id: parent, status }) => parent === task.id && status !== 'cancelled')
    .sort(
      (a, b) =>
        isDone(a) - isDone(b) ||
        Number(!a.due) - Number(!b.due) ||
        compareText(a.due ?? '', b.due ?? '') ||
        compareText(a.created_at, b.created_at),
    )
}

export function TaskSubtasksSection(props: TaskSubtasksSectionProps) {
  const { task, allTasks, queue, announce, onOpenTask } = props
  const [isComposing, setComposing] = useState(false)
  const subtasks = subtasksOf(task, allTasks)
  const doneCount = subtasks.filter(({ status }) => status === 'done').length
  return (
    <section className={styles.section}>
      <h3>
        Subtasks
        {subtasks.length > 0 && (
          <small className={styles.aside}>
            {doneCount}/{subtasks.length} done
          </small>
        )}
        <button
          type="button"
          className={styles.add}
          aria-label="Add subtask"
          aria-expanded={isComposing}
          // Else the press would blur and so close the field, and the click open it again.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => setComposing(!isComposing)}
        >
          +
        </button>
      </h3>
      {isComposing && (
        <TaskTitleComposer
          label="New subtask title"
          placeholder="Subtask title"
          fields={{ priority: task.priority, parentTaskId: task.id }}
          created="Subtask created"
          queue={queue}
          announce={announce}
          onDone={() => setComposing(false)}
        />
      )}
      {subtasks.length === 0 && !isComposing && (
        <p>Break this down — subtasks are real store rows nested under this one.</p>
      )}
      <ul className={styles.subtasks}>
        {subtasks.map((subtask) => {
          const { id, title, due } = subtask
          const isDone = subtask.status === 'done'
          return (
            <li key={id}>
              <DoneButton
                isDone={isDone}
                label={`${isDone ? 'Reopen' : 'Mark done'}: ${title}`}
                onClick={() =>
                  void (isDone ? queue.reopenTask(subtask) : queue.completeTask(subtask))
                }
              />
              <button
                type="button"
                title={title}
                className={styles.subtask}
                onClick={() => onOpenTask(id)}
              >
                {isDone ? <s>{title}</s> : title}
              </button>
              {due && !isDone && <small className={styles.aside}>{dueDayLabel(due)}</small>}
              <small title={taskOwnerLabel(subtask)} className={styles.aside}>
                {taskOwnerLabel(subtask).slice(0, 1).toUpperCase()}
              </small>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
