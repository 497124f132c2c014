import type { AutomationRow } from '../model/rows.ts'
import styles from './OwnerAvatar.module.css'

type Owner = Pick<AutomationRow, 'agentGradient' | 'agentInitial' | 'agentPortrait'>

/** The owner's picture or initial. Its place is beside the name, so screen readers skip it. */
export function OwnerAvatar({ agentGradient, agentInitial, agentPortrait }: Owner) {
  if (agentPortrait) {
    return <img className={styles.avatar} src={agentPortrait} alt="" loading="lazy" />
  }
  return (
    <span className={styles.avatar} style={{ background: agentGradient }} aria-hidden="true">
      {agentInitial}
    </span>
  )
}
