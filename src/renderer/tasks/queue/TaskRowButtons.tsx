import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { personaTextColor } from '../../personas/find-persona.ts'
import { taskOwner } from '../parts/TaskOwnerTag.tsx'
import { chatTip, terminalTip } from '../parts/task-button-tips.ts'
import styles from './TaskQueueRow.module.css'
import type { TaskRowActions } from './task-row-actions.ts'

type TaskRowButtonsProps = Pick<
  TaskRowActions,
  'onOpenDetail' | 'onOpenTerminal' | 'onOpenChat'
> & {
  task: TaskRecord
  tabIndex: number
}

/** A row's buttons for details, terminal and chat. A wide list shows them only on the row in use. */
export function TaskRowButtons(props: TaskRowButtonsProps) {
  const { task, tabIndex, onOpenDetail, onOpenTerminal, onOpenChat } = props
  const { title, project } = task
  const { persona } = taskOwner(task)
  const look = { type: 'button', tabIndex, className: styles.chip } as const
  return (
    <span className={styles.ways}>
      <button
        {...look}
        title="Open details (O)"
        aria-label={`Open details for ${title}`}
        onClick={() => onOpenDetail(task.id)}
      >
        ⤢ details
      </button>
      <button
        {...look}
        title={terminalTip(project)}
        aria-label={`Open terminal for ${title}`}
        onClick={() => onOpenTerminal(task)}
      >
        ❯_ terminal
      </button>
      {persona && (
        <button
          {...look}
          style={{ color: personaTextColor(persona.id) }}
          title={chatTip(persona.name)}
          aria-label={`Chat with ${persona.name} about ${title}`}
          onClick={() => onOpenChat(task)}
        >
          ✦ chat
        </button>
      )}
    </span>
  )
}
