import { type DragEvent, memo } from 'react'
import { dueDayLabel } from '../../../shared/tasks/date-labels.ts'
import { isTaskOverdue } from '../../../shared/tasks/queue-lanes.ts'
import { recurrenceOfTags } from '../../../shared/tasks/recurrence.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { classNames } from '../../widgets/class-names.ts'
import { OnlyHereMark } from '../../workbench/OnlyHereMark.tsx'
import { DoneButton } from '../parts/DoneButton.tsx'
import { PriorityDot } from '../parts/PriorityDot.tsx'
import { SubtaskCount } from '../parts/SubtaskCount.tsx'
import { TaskOwnerTag } from '../parts/TaskOwnerTag.tsx'
import styles from './TaskBoard.module.css'

export type CardActions = {
  onDragStart: (event: DragEvent, task: TaskRecord) => void
  onDragEnd: () => void
  onOpen: (id: string) => void
  onToggleDone: (task: TaskRecord) => void
}

interface TaskBoardCardProps extends CardActions {
  task: TaskRecord
  todayKey: string
  dragging: boolean
  rollup: { total: number; done: number } | undefined
  parentTitle: string | undefined
}

export const TaskBoardCard = memo(function TaskBoardCard(props: TaskBoardCardProps) {
  const { task, todayKey, dragging, rollup, parentTitle } = props
  const { id, title, priority, due, project } = task
  const isDone = task.status === 'done'
  const isOverdue = isTaskOverdue(task, todayKey)
  const recurrence = recurrenceOfTags(task.tags)
  const toggle = isDone ? 'Reopen' : 'Mark done'
  return (
    <div className={styles.slot}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: for the pointer; keys have the title, whose click comes by here. */}
      <div
        draggable
        data-card={id}
        className={classNames(styles.card, dragging && styles.dragged, isDone && styles.done)}
        onDragStart={(event) => props.onDragStart(event, task)}
        onDragEnd={props.onDragEnd}
        onClick={() => props.onOpen(id)}
      >
        <div className={styles.title}>
          <DoneButton
            isDone={isDone}
            title={toggle}
            label={`${toggle}: ${title}`}
            onClick={(event) => {
              event.stopPropagation()
              props.onToggleDone(task)
            }}
          />
          <button
            type="button"
            data-opens
            className={styles.open}
            title={title}
            aria-label={`Open task: ${title}`}
          >
            {title}
          </button>
        </div>
        <div className={styles.chips}>
          <TaskOwnerTag task={task} size={14} />
          <PriorityDot priority={priority} label={`${priority} priority`} />
          {due && !isDone && (
            <span className={isOverdue ? styles.overdue : undefined}>
              {isOverdue ? 'overdue · ' : 'due '}
              {dueDayLabel(due)}
            </span>
          )}
          <OnlyHereMark of={task} />
          {rollup && <SubtaskCount {...rollup} />}
          {parentTitle && <span title={`Subtask of: ${parentTitle}`}>↳ {parentTitle}</span>}
          {recurrence && <span title={`Recurs ${recurrence}`}>↻ {recurrence}</span>}
          {project && <span>{project}</span>}
        </div>
      </div>
    </div>
  )
})
