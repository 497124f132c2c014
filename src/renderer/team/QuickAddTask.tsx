import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { tasksDateKey } from '../../shared/tasks/pacific-dates.ts'
import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { Button } from '../widgets/Button.tsx'
import { useFocusReturn } from '../widgets/focus-return.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { Select } from '../widgets/Select.tsx'
import { TextField } from '../widgets/TextField.tsx'
import { dispatchTasksChanged, taskProblem } from '../workbench/task-changes.ts'
import { memberLabel, useTeamMembers } from '../workbench/team-members.ts'
import { useTeamScreen } from './screen/team-context.ts'
import styles from './TeamPage.module.css'

/** The form for a new task, due today or tomorrow. */
export function TeamQuickAddTask() {
  const { state, bridge, announce } = useTeamScreen()
  const members = useTeamMembers()
  const [title, setTitle] = useState('')
  const [memberId, setMemberId] = useState('')
  const [due, setDue] = useState('today')
  const [isAdding, setIsAdding] = useState(false)
  const [error, setError] = useState('')
  const row = useRef<HTMLDivElement>(null)
  useFocusReturn(row)
  useEffect(() => row.current!.querySelector('input')!.focus(), [])

  async function submit(): Promise<void> {
    if (isAdding || !title.trim()) return
    setIsAdding(true)
    setError('')
    const member = members?.find(({ id }) => id === memberId)
    try {
      const answer = await bridge.taskAdd(DEFAULT_TENANT, {
        title: title.trim(),
        assigneeId: member?.id ?? null,
        assigneeName: member?.name ?? null,
        priority: 'med',
        due: tasksDateKey(due === 'today' ? 0 : 1),
        source: 'app',
      })
      if (!answer.ok) throw new Error(taskProblem(answer.error) || 'Task store unavailable')
      dispatchTasksChanged()
      announce(`Added for ${member?.name ?? 'Unassigned'} — due ${due}`)
      // The database may have taken seconds: a title typed meanwhile, also in a form that was opened
      // anew, is that of the next task.
      if (row.current?.querySelector('input')?.value === title) state.set({ isAddingTask: false })
    } catch (failure) {
      setError(errorMessage(failure))
    }
    setIsAdding(false)
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') void submit()
    else if (event.key === 'Escape' && title) setTitle('')
    else if (event.key === 'Escape') state.set({ isAddingTask: false })
    else return
    event.preventDefault()
  }

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend. */}
      <div ref={row} role="group" aria-label="Create task" className={styles.quickAdd}>
        <TextField
          label="Task title"
          hideLabel
          placeholder="New task… e.g. Review tomorrow's pipeline"
          value={title}
          onChange={(event) => setTitle(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <Select label="Owner" value={memberId} onChoose={setMemberId}>
          <option value="">{members ? 'Unassigned' : 'Loading owners…'}</option>
          {members?.map((member) => (
            <option key={member.id} value={member.id}>
              {memberLabel(member, members)}
            </option>
          ))}
        </Select>
        <Select label="Due date" value={due} onChoose={setDue}>
          <option value="today">Today</option>
          <option value="tomorrow">Tomorrow</option>
        </Select>
        <Button look="primary" disabled={isAdding || !title.trim()} onClick={() => void submit()}>
          {isAdding ? 'Adding…' : 'Add task'}
        </Button>
      </div>
      {error && <ErrorNote message={error} />}
    </>
  )
}
