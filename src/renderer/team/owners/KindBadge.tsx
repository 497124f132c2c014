import { personaTextColor } from '../../personas/find-persona.ts'
import { OWNER_KIND_LABELS, type TeamOwner } from './merge-owners.ts'
import styles from './Owners.module.css'

/** Says what kind of owner this is; an agent's badge is in the agent's colour. */
export function KindBadge({ owner: { kind, persona } }: { owner: TeamOwner }) {
  return (
    <small className={styles.kind} style={persona && { color: personaTextColor(persona.id) }}>
      {OWNER_KIND_LABELS[kind]}
    </small>
  )
}
