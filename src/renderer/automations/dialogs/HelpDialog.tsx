import type { ReactNode } from 'react'
import type { ScheduleMode } from '../../../shared/schedules/picker.ts'
import { AUTOMATIONS_MD_TEMPLATE } from '../../../shared/schedules/starter-registry.ts'
import { Button } from '../../widgets/Button.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { useRequest } from '../../workbench/use-request.ts'
import { CopyablePath } from '../setup/CopyablePath.tsx'
import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import { defaultRegistryPath, readRegistry } from '../state/registry-file.ts'
import { AutomationsScheduleCheatsheet } from './AutomationsScheduleCheatsheet.tsx'
import { ComposerHeader } from './ComposerParts.tsx'
import styles from './HelpDialog.module.css'

interface HelpDialogProps {
  coreRoot: string
  /** Absent while there is no registry to add to. */
  onUse?: (mode: ScheduleMode) => void
  /** Absent while there is nothing to show around. */
  onReplayTour?: () => void
  onClose: () => void
}

export function AutomationsHelpDialog(props: HelpDialogProps) {
  const { coreRoot, onUse, onReplayTour, onClose } = props
  const { copyTemplate } = useMonitorActions()
  const isTemplateCopied = useMonitorState((state) => state.copiedKey === 'template')
  const registry = useRequest(['registry-file', coreRoot], () => readRegistry(coreRoot))
  return (
    <Dialog label="How automations work" width={760} onClose={onClose}>
      <ComposerHeader title="How automations work" onClose={onClose}>
        local-first — everything below lives in your Core folder
      </ComposerHeader>
      {onReplayTour && (
        <Button
          className={styles.replay}
          title="Restart the 3-step intro strip"
          onClick={onReplayTour}
        >
          Replay the tour
        </Button>
      )}
      <Section title="1 · The registry">
        <p>
          Every row in the markdown tables of <code>AUTOMATIONS.md</code> becomes a job card on this
          tab. Tables need a header with Name and Schedule columns; Agent and Purpose columns are
          optional but power routing and the per-row drawer.
        </p>
        <CopyablePath path={registry.value?.path ?? defaultRegistryPath(coreRoot)} />
      </Section>
      <Section title="2 · Schedule formats the parser accepts">
        <AutomationsScheduleCheatsheet onUse={onUse} />
        <p>Next-fire times are computed in this machine's local time zone.</p>
      </Section>
      <Section title="3 · Who owns a job">
        <p>
          Rows route to a Orrelin Order officer in order of: the Agent column, a leading agent name
          in the job name, then keyword matching. Anything unmatched lands in the grey System
          bucket. Each row's drawer shows exactly which rule routed it.
        </p>
      </Section>
      <Section title="4 · Runs and health">
        <p>
          Your Core machine executes the jobs (cron / launchd) and appends results to{' '}
          <code>orrelin-mind/runtime/kelvo/runs.jsonl</code>. Orrelin OS only reads that feed —
          last-run badges, the health strip, and Recent runs all come from it. The app never
          executes scheduled jobs itself.
        </p>
      </Section>
      <Section title="Starter template">
        <Button look="primary" onClick={copyTemplate}>
          {isTemplateCopied ? 'Copied' : 'Copy starter template'}
        </Button>
        <pre className={styles.template}>{AUTOMATIONS_MD_TEMPLATE}</pre>
      </Section>
    </Dialog>
  )
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}
