import { useRef, useState } from 'react'
import { isTypingBeside } from '../../../shared/application/held-keys.ts'
import type { TaskInput } from '../../../shared/tasks/types.ts'
import { OWN_ESCAPE } from '../../widgets/escape-key.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import styles from './TaskTitleComposer.module.css'

interface TaskTitleComposerProps {
  label: string
  placeholder: string
  /** What a new task has besides its title. */
  fields: Omit<TaskInput, 'title'>
  /** How the message about a new task begins, such as "Task created". */
  created: string
  queue: Pick<TaskQueue, 'addTask'>
  announce: Say
  onDone: () => void
}

/** A field for the titles of new tasks, one after the other. Escape or leaving it empty closes it. */
export function TaskTitleComposer(props: TaskTitleComposerProps) {
  const { label, placeholder, fields, created, queue, announce, onDone } = props
  const [title, setTitle] = useState('')
  const [isBusy, setBusy] = useState(false)
  const field = useRef<HTMLInputElement>(null)

  async function create(): Promise<void> {
    const trimmed = title.trim()
    if (!trimmed || isBusy) return
    setBusy(true)
    const { task } = await queue.addTask({ ...fields, title: trimmed, source: 'app' })
    setBusy(false)
    if (!task) return
    announce(`${created}: ${task.title}`)
    setTitle('')
    // The database may have taken seconds: whoever types elsewhere by then has left the field empty.
    const input = field.current
    if (input && isTypingBeside(input)) onDone()
    else input?.focus()
  }

  return (
    <div className={styles.composer}>
      <input
        ref={field}
        type="text"
        // biome-ignore lint/a11y/noAutofocus: it appears because the operator wants to type.
        autoFocus
        readOnly={isBusy}
        aria-busy={isBusy}
        value={title}
        placeholder={placeholder}
        aria-label={label}
        onChange={(event) => setTitle(event.target.value)}
        onBlur={() => {
          if (!title.trim()) onDone()
        }}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') void create()
          else if (event.key === 'Escape') onDone()
          else return
          event.preventDefault()
          event.stopPropagation()
        }}
        {...OWN_ESCAPE}
      />
      <small>{isBusy ? 'Adding…' : 'Enter adds · Esc closes'}</small>
    </div>
  )
}
