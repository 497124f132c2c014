import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import { SwitchMark } from '../../widgets/SwitchMark.tsx'
import { useMonitorActions } from '../state/monitor-context.ts'
import styles from './DraftSwitch.module.css'

interface DraftSwitchProps {
  draft: WorkspaceAutomation
  isBusy: boolean
}

/** Stores whether the operator wants the draft to run. Nothing runs drafts yet. */
export function DraftSwitch({ draft, isBusy }: DraftSwitchProps) {
  const { toggleDraft } = useMonitorActions()
  const { enabled, name } = draft
  return (
    <button
      type="button"
      role="switch"
      className={styles.switch}
      aria-checked={enabled}
      aria-label={`${enabled ? 'Disable' : 'Enable'} ${name}`}
      title={enabled ? 'Enabled (saved intent) — click to disable' : 'Disabled — click to enable'}
      // Truly disabled it would lose the focus; a second press does nothing anyway.
      aria-disabled={isBusy}
      onClick={() => toggleDraft(draft)}
    >
      <SwitchMark on={enabled} />
    </button>
  )
}
