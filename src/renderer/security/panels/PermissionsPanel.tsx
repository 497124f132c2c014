import { visibleSigns } from '../../../shared/visible-signs.ts'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import { describeApprovedRoot } from '../model/containment.ts'
import { useSecurityPage } from '../page-context.ts'
import { SecurityExpandRow } from '../parts/ExpandRow.tsx'
import { SecurityPanelHelpPopover } from '../parts/HelpPopover.tsx'
import { SecurityPathChip } from '../parts/PathChip.tsx'
import { ProvenancePill } from '../parts/ProvenancePill.tsx'
import styles from './Panels.module.css'
import { PathContainmentProbe } from './PathContainmentProbe.tsx'

export function PermissionsPanel() {
  const { posture, security } = useSecurityPage()
  const { approvedRoots, commandAllowlist, terminalPolicy } = posture?.agentPermissions ?? security
  return (
    <TitledPanel
      title="Permissions"
      className="wide"
      meta={`${approvedRoots.length} roots · ${commandAllowlist.length} commands — enforced at the IPC boundary`}
      data-panel="permissions"
      tools={<SecurityPanelHelpPopover panel="permissions" />}
    >
      <div className={styles.columns}>
        <section aria-label="Approved roots">
          <h3>Approved roots</h3>
          {approvedRoots.map(({ key, label, path, enabled }) => (
            <SecurityExpandRow
              key={path}
              summary={
                <>
                  <i className={styles.dot} data-on={enabled} aria-hidden="true" />
                  <b>{label}</b> <code className={styles.cut}>{visibleSigns(path)}</code>
                </>
              }
            >
              <p>{describeApprovedRoot(key)}</p>
              <p>
                {enabled
                  ? 'Enabled — file and terminal IPC may operate inside this root; everything outside is rejected by assertAllowedPath.'
                  : 'Disabled — present in config but the path guard rejects it.'}
              </p>
              <SecurityPathChip path={path} />
            </SecurityExpandRow>
          ))}
        </section>
        <section aria-label="Command allowlist">
          <h3>Command allowlist</h3>
          {commandAllowlist.map(({ id, label, command, cwd }) => (
            <SecurityExpandRow
              key={id}
              summary={
                <>
                  <b>{label}</b> <code className={styles.cut}>{command}</code>
                </>
              }
            >
              <pre>{command}</pre>
              <SecurityPathChip path={cwd} label="cwd" />
              <p>
                Runs via runAllowlisted with a cwd guard and redacted logging — output passes
                through redact() before it reaches disk.
              </p>
            </SecurityExpandRow>
          ))}
        </section>
      </div>
      <PathContainmentProbe roots={approvedRoots} />
      <p className={styles.fine}>
        {terminalPolicy}{' '}
        <ProvenancePill
          kind="asserted"
          title="Policy prose from securitySnapshot() — describes real code paths but is not itself a runtime probe"
        />
      </p>
    </TitledPanel>
  )
}
