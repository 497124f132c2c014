import { memo, type RefObject } from 'react'
import { dueDayLabel } from '../../../shared/tasks/date-labels.ts'
import { isTaskOverdue } from '../../../shared/tasks/queue-lanes.ts'
import { taskSourceLabel, taskSourceSlug } from '../../../shared/tasks/sources.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { classNames } from '../../widgets/class-names.ts'
import { NameField } from '../../widgets/NameField.tsx'
import { Select } from '../../widgets/Select.tsx'
import { OnlyHereMark } from '../../workbench/OnlyHereMark.tsx'
import { DoneButton } from '../parts/DoneButton.tsx'
import { PriorityDot } from '../parts/PriorityDot.tsx'
import { SubtaskCount } from '../parts/SubtaskCount.tsx'
import { TaskNotesEditor } from '../parts/TaskNotesEditor.tsx'
import { TaskOwnerTag, taskOwner } from '../parts/TaskOwnerTag.tsx'
import { DuePopover } from './DuePopover.tsx'
import { type OwnerOption, ownerChoices } from './queue-view.ts'
import { RowStatusSelect } from './RowStatusSelect.tsx'
import styles from './TaskQueueRow.module.css'
import { TaskRowButtons } from './TaskRowButtons.tsx'
import type { TaskRowActions } from './task-row-actions.ts'

interface TaskQueueRowProps extends TaskRowActions {
  task: TaskRecord
  todayKey: string
  tomorrowKey: string
  ownerOptions: readonly OwnerOption[]
  selected: boolean
  editing: boolean
  notesOpen: boolean
  duePopOpen: boolean
  /** The one row that Tab reaches; keys lead to the others. */
  tabbable: boolean
  striking: boolean
  depth: number
  rollup: { total: number; done: number } | undefined
  orphanParentTitle: string | undefined
  duePopTriggerRef: RefObject<HTMLElement | null>
}

export const TaskQueueRow = memo(function TaskQueueRow(props: TaskQueueRowProps) {
  const { task, todayKey, selected, editing, notesOpen, tabbable, striking, depth, rollup } = props
  const { id, title, notes, priority, project } = task
  const { label: owner } = taskOwner(task)
  const assignee = ownerChoices(task, props.ownerOptions)
  const isOverdue = isTaskOverdue(task, todayKey)
  const dueLabel = task.due ? dueDayLabel(task.due) : null
  const tabIndex = tabbable ? 0 : -1

  const dueText = `${isOverdue ? 'overdue · ' : 'due '}${dueLabel}`
  const name = `${title} — ${owner}, ${dueLabel ? `due ${dueLabel}` : 'no due date'}, ${priority} priority`

  return (
    <article
      ref={(element) => {
        props.registerRef(id, element)
        return () => props.registerRef(id, null)
      }}
      tabIndex={tabIndex}
      data-task-row={id}
      data-depth={depth}
      aria-label={selected ? `${name}, selected` : name}
      className={classNames(styles.row, selected && styles.selected, striking && styles.striking)}
      onFocus={(event) => {
        if (event.target === event.currentTarget) props.onFocusRow(id)
      }}
      onKeyDown={(event) => props.onKeyDown(event, task)}
    >
      <div className={styles.marks}>
        <DoneButton
          tabIndex={tabIndex}
          title="Mark done (D)"
          label={`Mark done: ${title}`}
          isDone={striking}
          onClick={() => props.onComplete(task)}
        />
        <input
          type="checkbox"
          tabIndex={tabIndex}
          checked={selected}
          title="Select for bulk edit (X)"
          aria-label={selected ? `Deselect ${title}` : `Select ${title} for bulk edit (X)`}
          onChange={() => props.onToggleSelect(id)}
        />
      </div>

      <div className={styles.main}>
        <div className={styles.title}>
          <button
            type="button"
            tabIndex={tabIndex}
            className={styles.expander}
            aria-expanded={notesOpen}
            aria-label={notesOpen ? `Hide notes for ${title}` : `Show and edit notes for ${title}`}
            onClick={() => props.onToggleNotes(id)}
          >
            ▸
          </button>
          {editing ? (
            <NameField
              value={title}
              label={`Edit title of ${title}`}
              onSave={(typed) => props.onCommitEdit(task, typed)}
              onCancel={props.onCancelEdit}
            />
          ) : (
            <button
              type="button"
              tabIndex={tabIndex}
              className={styles.name}
              title="Edit title (E)"
              onClick={() => props.onStartEdit(id)}
            >
              <strong>{title}</strong>
            </button>
          )}
          <span className={styles.source} data-source={taskSourceSlug(task.source)}>
            {taskSourceLabel(task.source)}
          </span>
        </div>

        <div className={styles.chips}>
          <TaskOwnerTag task={task} size={16} />
          <button
            type="button"
            tabIndex={tabIndex}
            className={classNames(styles.chip, isOverdue && styles.overdue)}
            aria-haspopup="dialog"
            aria-expanded={props.duePopOpen}
            aria-label={dueLabel ? `${dueText} — change due date` : 'No due date — schedule it'}
            onClick={(event) => props.onOpenDuePop(event.currentTarget, id)}
          >
            {dueLabel ? dueText : 'no due date'}
          </button>
          {props.duePopOpen && (
            <DuePopover
              task={task}
              todayKey={todayKey}
              tomorrowKey={props.tomorrowKey}
              onSetDue={props.onSetDue}
              onClose={props.onCloseDuePop}
              returnFocusEl={props.duePopTriggerRef}
            />
          )}
          <button
            type="button"
            tabIndex={tabIndex}
            className={classNames(styles.chip, styles.priority)}
            title="Cycle priority (P) — Shift+click reverses"
            aria-label={`Priority ${priority} — click to cycle`}
            onClick={(event) => props.onCyclePriority(task, event.shiftKey)}
          >
            <PriorityDot priority={priority} />
            {priority}
          </button>
          <OnlyHereMark of={task} />
          {project && <span className={styles.project}>{project}</span>}
          {rollup && <SubtaskCount {...rollup} />}
          {props.orphanParentTitle && (
            <span className={styles.project} title={`Subtask of: ${props.orphanParentTitle}`}>
              ↳ {props.orphanParentTitle}
            </span>
          )}
        </div>

        {notesOpen ? (
          <TaskNotesEditor
            taskId={id}
            value={notes ?? ''}
            onSave={(typed) => props.onSaveNotes(task, typed)}
            onCancel={() => props.onToggleNotes(id)}
          />
        ) : (
          notes && <p className={styles.notes}>{notes}</p>
        )}
      </div>

      <div className={styles.choices}>
        <Select
          label={`Owner for ${title}`}
          tabIndex={tabIndex}
          value={assignee.chosen}
          onChoose={(memberId) => props.onReassign(task, memberId)}
        >
          {assignee.choices.map((option) => (
            <option key={option.id} value={option.id}>
              {option.name}
            </option>
          ))}
        </Select>
        <RowStatusSelect task={task} tabIndex={tabIndex} onSetStatus={props.onSetStatus} />
        <TaskRowButtons {...props} tabIndex={tabIndex} />
      </div>
    </article>
  )
})
