import { useState } from 'react'
import { searchForm } from '../../../shared/search-form.ts'
import { descendantTaskIds } from '../../../shared/tasks/tree.ts'
import { isClosed, type TaskRecord } from '../../../shared/tasks/types.ts'
import { Button } from '../../widgets/Button.tsx'
import type { SaveTask } from '../store/task-store.ts'
import styles from './TaskDetailsDrawer.module.css'

interface TaskParentFieldProps {
  task: TaskRecord
  allTasks: readonly TaskRecord[]
  onSave: SaveTask
  onOpenTask: (id: string) => void
}

const MOST_CANDIDATES = 6

/** Open tasks whose title holds the text, without the task itself and what stands below it. */
function parentCandidates(
  task: TaskRecord,
  allTasks: readonly TaskRecord[],
  search: string,
): TaskRecord[] {
  const wanted = searchForm(search.trim())
  if (!wanted) return []
  const below = descendantTaskIds(task.id, allTasks)
  return allTasks
    .filter(
      (task) => !below.has(task.id) && !isClosed(task) && searchForm(task.title).includes(wanted),
    )
    .slice(0, MOST_CANDIDATES)
}

export function TaskParentField({ task, allTasks, onSave, onOpenTask }: TaskParentFieldProps) {
  const [search, setSearch] = useState('')
  const parentId = task.parent_task_id
  if (parentId) {
    const parent = allTasks.find(({ id }) => id === parentId)
    return (
      <>
        <Button
          disabled={!parent}
          title={parent ? `Open: ${parent.title}` : 'Parent not loaded'}
          className={styles.parent}
          onClick={() => onOpenTask(parentId)}
        >
          <span>↳ {parent?.title ?? 'Parent task'}</span>
        </Button>
        <Button
          look="quiet"
          aria-label="Detach from parent"
          onClick={() => void onSave({ parent_task_id: null })}
        >
          Detach
        </Button>
      </>
    )
  }

  const candidates = parentCandidates(task, allTasks, search)
  return (
    <div className={styles.candidates}>
      <input
        type="search"
        value={search}
        placeholder="None — search to nest under a task"
        aria-label="Make this a subtask of"
        onChange={(event) => setSearch(event.target.value)}
      />
      {candidates.map(({ id, title }) => (
        <Button
          key={id}
          look="quiet"
          className={styles.parent}
          onClick={() => {
            setSearch('')
            void onSave({ parent_task_id: id })
          }}
        >
          <span>↳ {title}</span>
        </Button>
      ))}
      {search.trim() && candidates.length === 0 && (
        <p>No open task matches (finished tasks and this task's own subtasks cannot be parents).</p>
      )}
    </div>
  )
}
