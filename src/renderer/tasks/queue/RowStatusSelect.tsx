import { TASK_STATUS_OPTIONS } from '../../../shared/tasks/board-lanes.ts'
import type { TaskRecord, TaskStatus } from '../../../shared/tasks/types.ts'
import { Select } from '../../widgets/Select.tsx'

/** The statuses that a row offers. The task's details offer all. */
const COMMON: readonly { value: TaskStatus; label: string }[] = [
  { value: 'open', label: 'Open' },
  { value: 'in_progress', label: 'In progress' },
  { value: 'blocked', label: 'Blocked' },
  { value: 'done', label: 'Done' },
]

interface RowStatusSelectProps {
  task: TaskRecord
  tabIndex: number
  onSetStatus: (task: TaskRecord, status: TaskStatus) => void
}

export function RowStatusSelect({ task, tabIndex, onSetStatus }: RowStatusSelectProps) {
  const { status } = task
  const isCommon = COMMON.some(({ value }) => value === status)
  const own = TASK_STATUS_OPTIONS.find(({ value }) => value === status)?.label ?? status
  return (
    <Select
      label={`Status for ${task.title}`}
      tabIndex={tabIndex}
      value={status}
      onChoose={(chosen) => onSetStatus(task, chosen as TaskStatus)}
    >
      {!isCommon && <option value={status}>{own}</option>}
      {COMMON.map(({ value, label }) => (
        <option key={value} value={value}>
          {label}
        </option>
      ))}
    </Select>
  )
}
