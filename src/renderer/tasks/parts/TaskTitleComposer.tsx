import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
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

/**
 * A field for the titles of new tasks, one after the other: the next one can be typed while a slow
 * database takes the last. Escape or leaving it empty closes it.
 */
export function TaskTitleComposer(props: TaskTitleComposerProps) {
  const { label, placeholder, fields, created, queue, announce, onDone } = props
  const [title, setTitle] = useState('')
  const [isBusy, setBusy] = useState(false)
  /** Titles that no store has taken yet, in the order in which they were typed. */
  const [waiting] = useState<string[]>([])
  const field = useRef<HTMLInputElement>(null)

  async function create(): Promise<void> {
    const given = title.trim()
    if (given) waiting.push(given)
    if (!waiting.length) return
    setTitle('')
    if (isBusy) return
    setBusy(true)
    for (let next = 0; next < waiting.length; ) {
      const { task } = await queue.addTask({ ...fields, title: waiting[next]!, source: 'app' })
      if (task) {
        waiting.splice(next, 1)
        announce(`${created}: ${task.title}`)
      } else next += 1
    }
    // At once: an Enter that came before the next drawing would leave its title to this loop.
    flushSync(() => setBusy(false))
    if (!field.current && waiting.length > 0) announce(`Not added: ${waiting.join(' · ')}`, 'bad')
  }

  function closeIfEmpty(): void {
    if (!title.trim() && !waiting.length) onDone()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field may have been left meanwhile.
  useEffect(() => {
    if (field.current !== field.current!.ownerDocument.activeElement) closeIfEmpty()
  }, [isBusy])

  const refused = `Not added yet: ${waiting.join(' · ')}. Enter tries again, Esc drops them`
  return (
    <div className={styles.composer}>
      <input
        ref={field}
        type="text"
        // biome-ignore lint/a11y/noAutofocus: it appears because the operator wants to type.
        autoFocus
        aria-busy={isBusy}
        value={title}
        placeholder={placeholder}
        aria-label={label}
        onChange={(event) => setTitle(event.target.value)}
        onBlur={closeIfEmpty}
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
      <small>{isBusy ? 'Adding…' : waiting.length > 0 ? refused : 'Enter adds · Esc closes'}</small>
    </div>
  )
}
