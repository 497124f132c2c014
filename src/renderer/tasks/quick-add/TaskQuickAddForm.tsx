import { type RefObject, useId, useState } from 'react'
import { isTypingBeside } from '../../../shared/application/held-keys.ts'
import { TASK_GROUP_OPTIONS } from '../../../shared/tasks/board-lanes.ts'
import type { TaskPriority } from '../../../shared/tasks/types.ts'
import { Button } from '../../widgets/Button.tsx'
import { Select } from '../../widgets/Select.tsx'
import type { Say } from '../../workbench/toaster.ts'
import { RemovableChip } from '../parts/RemovableChip.tsx'
import { TaskDateField } from '../parts/TaskDateField.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'
import {
  chooseField,
  clearCreated,
  demoteToken,
  emptyQuickAddForm,
  type QuickAddContext,
  type QuickAddForm,
  quickAddInput,
  readQuickAdd,
  typeLine,
} from './quick-add-form.ts'
import styles from './TaskQuickAddForm.module.css'

const PRIORITIES = TASK_GROUP_OPTIONS.filter(({ value }) => value !== 'waiting')

interface TaskQuickAddFormProps extends QuickAddContext {
  open: boolean
  queue: Pick<TaskQueue, 'addTask' | 'teamOk' | 'teamStatus'>
  announce: Say
  titleRef: RefObject<HTMLInputElement | null>
  onClose: () => void
}

export function TaskQuickAddForm(props: TaskQuickAddFormProps) {
  const { open, queue, announce, titleRef, onClose, owners, todayKey, tomorrowKey } = props
  const context = { owners, todayKey, tomorrowKey }
  const [form, setForm] = useState(() => emptyQuickAddForm(todayKey))
  const summaryId = useId()
  const [isCreating, setCreating] = useState(false)
  const reading = readQuickAdd(form, context)
  const { title, tokens, summary } = reading

  const choose = (kind: Parameters<typeof chooseField>[2], choice: Partial<QuickAddForm>) =>
    setForm(chooseField(form, tokens, kind, choice))

  async function create(): Promise<void> {
    if (!title || isCreating) return
    setCreating(true)
    const { task } = await queue.addTask(quickAddInput(reading, context))
    setCreating(false)
    if (!task) return
    announce(`Task created: ${task.title}`)
    setForm((now) => clearCreated(now, form.line))
    const field = titleRef.current
    if (field && !isTypingBeside(field)) field.focus()
  }

  return (
    <div className={styles.form} hidden={!open}>
      <div className={styles.line}>
        <input
          ref={titleRef}
          type="text"
          value={form.line}
          placeholder='New task — try "Ship draft tomorrow !high #launch"'
          aria-label="New task title — supports !high, p1–p3, #project, @owner, and dates like tomorrow or jun 24"
          aria-describedby={summaryId}
          onChange={(event) => setForm(typeLine(form, event.target.value))}
          onKeyDown={(event) => {
            if (event.nativeEvent.isComposing) return
            if (event.key === 'Escape') onClose()
            else if (event.key === 'Enter') void create()
            else return
            event.preventDefault()
          }}
        />
        <Button look="primary" disabled={!title || isCreating} onClick={() => void create()}>
          {isCreating ? 'Creating' : 'Create'}
        </Button>
      </div>
      <p id={summaryId} aria-live="polite" className={styles.readOut}>
        {summary}
      </p>
      {tokens.length > 0 && (
        <div className={styles.tokens}>
          {tokens.map(({ raw, start, label }) => (
            <RemovableChip
              key={start}
              isMarked
              label={`Remove ${label} — keep "${raw}" as title text`}
              tip={`Keep "${raw}" as plain text`}
              onRemove={() => {
                setForm(demoteToken(form, raw))
                titleRef.current?.focus()
              }}
            >
              {label}
            </RemovableChip>
          ))}
          <small>Enter creates</small>
        </div>
      )}
      <div className={styles.fields}>
        <Select
          label="Owner"
          title={queue.teamOk ? 'Owner' : `Owner store offline: ${queue.teamStatus}`}
          value={reading.ownerId}
          onChoose={(ownerId) => choose('owner', { ownerId })}
        >
          <option value="">Unassigned</option>
          {owners.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
        <Select
          label="Priority"
          value={reading.priority}
          onChoose={(priority) => choose('priority', { priority: priority as TaskPriority })}
        >
          {PRIORITIES.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
        <Select
          label="Due"
          value={reading.dueMode}
          onChoose={(mode) => choose('due', { dueMode: mode as QuickAddForm['dueMode'] })}
        >
          <option value="today">Today</option>
          <option value="tomorrow">Tomorrow</option>
          <option value="none">No due date</option>
          <option value="custom">Custom</option>
        </Select>
        {reading.dueMode === 'custom' && (
          <TaskDateField
            label="Custom due date"
            value={reading.customDate}
            onPick={(customDate) => choose('due', { dueMode: 'custom', customDate })}
          />
        )}
        <input
          type="text"
          aria-label="Project or client"
          placeholder="Project / client"
          value={reading.project}
          onChange={(event) => choose('project', { project: event.target.value })}
        />
      </div>
    </div>
  )
}
