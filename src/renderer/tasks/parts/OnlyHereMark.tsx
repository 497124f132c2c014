import type { TaskRecord } from '../../../shared/tasks/types.ts'
import styles from './OnlyHereMark.module.css'

/** On a task that was added while the team's store was out of reach. */
export function OnlyHereMark({ task }: { task: TaskRecord }) {
  if (!task.pendingSync) return null
  return (
    <span className={styles.mark} title="The team’s shared store doesn’t have this task.">
      only on this machine
    </span>
  )
}
