import type { ReactNode } from 'react'
import {
  groupSelectPatch,
  TASK_GROUP_OPTIONS,
  TASK_STATUS_OPTIONS,
  type TaskGroup,
  taskGroupValue,
} from '../../../shared/tasks/board-lanes.ts'
import { ownerKindOf } from '../../../shared/tasks/owners.ts'
import { taskDueDateKey } from '../../../shared/tasks/pacific-dates.ts'
import {
  type Recurrence,
  recurrenceOfTags,
  recurrenceTagChanges,
} from '../../../shared/tasks/recurrence.ts'
import type { TaskRecord, TaskStatus } from '../../../shared/tasks/types.ts'
import { Select } from '../../widgets/Select.tsx'
import { TaskDateField } from '../parts/TaskDateField.tsx'
import { type OwnerOption, ownerChoices } from '../queue/queue-view.ts'
import type { SaveTask } from '../store/task-store.ts'
import styles from './TaskDetailsDrawer.module.css'
import { TaskParentField } from './TaskParentField.tsx'
import { leaveOnEnter } from './TaskTexts.tsx'
import { useDraft } from './use-draft.ts'

interface TaskFieldsProps {
  task: TaskRecord
  allTasks: readonly TaskRecord[]
  ownerOptions: readonly OwnerOption[]
  parentSupported: boolean
  save: SaveTask
  onOpenTask: (id: string) => void
}

const REPEATS: readonly { value: Recurrence; label: string }[] = [
  { value: '', label: 'no' },
  { value: 'weekly', label: 'weekly (reopens Mondays)' },
  { value: 'monthly', label: 'monthly (reopens on the 1st)' },
]

export function TaskFields(props: TaskFieldsProps) {
  const { task, allTasks, ownerOptions, parentSupported, save, onOpenTask } = props
  const { assignee_id: ownerId, assignee_name: ownerName, status } = task
  const group = taskGroupValue(task)
  const recurrence = recurrenceOfTags(task.tags)
  const project = useDraft(task.project ?? '', async (typed) => {
    const name = typed.trim() || null
    return name === task.project || save({ project: name })
  })
  const { chosen: owner, choices: owners } = ownerChoices(task, ownerOptions)
  const statuses = [...TASK_STATUS_OPTIONS]
  if (!statuses.some(({ value }) => value === status))
    statuses.push({ value: status, label: status })

  return (
    <div className={styles.fields}>
      <Field label="Assignee">
        <Select
          label="Assignee"
          value={owner}
          onChoose={(id) => {
            const name = (id && owners.find((each) => each.id === id)?.name) || null
            void save({ assignee_id: id || null, assignee_name: name })
          }}
        >
          {options(owners.map(({ id, name }) => ({ value: id, label: name })))}
        </Select>
        {ownerName && ownerKindOf(ownerName, ownerId) === 'agent' && <small>agent</small>}
      </Field>
      <Field label="Due date">
        <TaskDateField
          label="Due date"
          value={taskDueDateKey(task.due) ?? ''}
          onPick={(dateKey) => void save({ due: dateKey || null })}
        />
      </Field>
      <Field label="Priority">
        <Select
          label="Priority"
          value={group}
          onChoose={(chosen) => {
            const patch = groupSelectPatch(task, chosen as TaskGroup)
            if (patch) void save(patch)
          }}
        >
          {options(TASK_GROUP_OPTIONS)}
        </Select>
      </Field>
      <Field label="Status">
        <Select
          label="Status"
          value={status}
          onChoose={(chosen) => void save({ status: chosen as TaskStatus })}
        >
          {options(statuses)}
        </Select>
      </Field>
      <Field label="Project">
        <input
          type="text"
          aria-label="Project"
          placeholder="None"
          onKeyDown={leaveOnEnter}
          {...project}
        />
      </Field>
      <Field label="Repeats">
        <Select
          label="Recurrence"
          value={recurrence}
          onChoose={(chosen) => void save({}, recurrenceTagChanges(chosen as Recurrence))}
        >
          {options(REPEATS)}
        </Select>
      </Field>
      {parentSupported && (
        <Field label="Parent">
          <TaskParentField task={task} allTasks={allTasks} onSave={save} onOpenTask={onOpenTask} />
        </Field>
      )}
    </div>
  )
}

/** Shows a label beside a control, which has its own name for screen readers. */
function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className={styles.field}>
      <span aria-hidden="true">{label}</span>
      <div>{children}</div>
    </div>
  )
}

function options(choices: readonly { value: string; label: string }[]): ReactNode {
  return choices.map(({ value, label }) => (
    <option key={value} value={value}>
      {label}
    </option>
  ))
}
