import type { RefObject } from 'react'
import { nextMondayKey, taskDueDateKey } from '../../../shared/tasks/pacific-dates.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { Button } from '../../widgets/Button.tsx'
import { Popover } from '../../widgets/Popover.tsx'
import { TaskDateField } from '../parts/TaskDateField.tsx'
import styles from './DuePopover.module.css'

interface DuePopoverProps {
  task: TaskRecord
  todayKey: string
  tomorrowKey: string
  onSetDue: (task: TaskRecord, due: string | null) => void
  onClose: () => void
  returnFocusEl: RefObject<HTMLElement | null>
}

export function DuePopover(props: DuePopoverProps) {
  const { task, todayKey, tomorrowKey, onSetDue, onClose, returnFocusEl } = props
  return (
    <Popover
      label={`Set due date for ${task.title}`}
      className={styles.choices}
      onClose={onClose}
      returnFocusEl={returnFocusEl}
    >
      <Button onClick={() => onSetDue(task, todayKey)}>Today</Button>
      <Button onClick={() => onSetDue(task, tomorrowKey)}>Tomorrow</Button>
      <Button onClick={() => onSetDue(task, nextMondayKey(todayKey))}>Next Mon</Button>
      <TaskDateField
        label="Pick a due date"
        value={taskDueDateKey(task.due) ?? todayKey}
        onPick={(dateKey) => dateKey && onSetDue(task, dateKey)}
      />
      <Button look="quiet" onClick={() => onSetDue(task, null)}>
        Clear
      </Button>
    </Popover>
  )
}
