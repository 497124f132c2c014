import { guessTaskOwner, taskOwnerLabel } from '../../../shared/tasks/owners.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { findPersona, personaTextColor } from '../../personas/find-persona.ts'
import { PersonaAvatar } from '../../personas/PersonaAvatar.tsx'
import styles from './TaskOwnerTag.module.css'

/** The agent that a task belongs to, or would suit while it has no owner; else its owner. */
export function taskOwner(task: TaskRecord) {
  const persona = findPersona(guessTaskOwner(task), ['id'])
  return { persona, label: persona?.name ?? taskOwnerLabel(task) }
}

export function TaskOwnerTag({ task, size }: { task: TaskRecord; size: number }) {
  const { persona, label } = taskOwner(task)
  return (
    <span
      className={styles.owner}
      style={persona && { color: personaTextColor(persona.id) }}
      title={label}
    >
      {persona ? (
        <PersonaAvatar persona={persona} size={size} />
      ) : (
        <span aria-hidden="true" className={styles.initial} style={{ width: size, height: size }}>
          {label.slice(0, 1).toUpperCase()}
        </span>
      )}
      <span className={styles.name}>{label}</span>
    </span>
  )
}
