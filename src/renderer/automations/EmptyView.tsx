import { Button } from '../widgets/Button.tsx'
import { ErrorNote } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { DraftNotes } from './DraftNotes.tsx'
import { AutomationsScheduleCheatsheet } from './dialogs/AutomationsScheduleCheatsheet.tsx'
import styles from './EmptyView.module.css'
import { AutomationsSparkleIcon } from './SparkleIcon.tsx'
import { AutomationExampleRows } from './setup/ExampleRows.tsx'
import { AutomationsSetupChecklist } from './setup/SetupChecklist.tsx'
import { useMonitorActions, useMonitorState } from './state/monitor-context.ts'
import type { MonitorNow } from './state/monitor-parts.ts'

/** The screen before there is any job. It tells how to get the first ones. */
export function EmptyView({ now: { snapshot, drafts, registry } }: { now: MonitorNow }) {
  const actions = useMonitorActions()
  const actionError = useMonitorState((state) => state.actionError)
  const isTemplateCopied = useMonitorState((state) => state.copiedKey === 'template')

  return (
    <Page
      title="Automations"
      lead="One list for everything: recurring jobs observed on your Core machines plus this folder’s saved draft definitions."
      actions={
        <div className={styles.actions}>
          {drafts.isFolderWorkspace && (
            <>
              <Button
                look="primary"
                icon={<AutomationsSparkleIcon />}
                title="Open Oskin to set up automations together"
                onClick={actions.setUpWithOskin}
              >
                Set up with Oskin
              </Button>
              <Button
                title="Read this folder's structured automation sources and save each as a disabled draft for review"
                disabled={drafts.importing}
                onClick={drafts.runImport}
              >
                {drafts.importing ? 'Importing…' : 'Import existing'}
              </Button>
              <Button onClick={() => actions.newAutomation()}>New automation</Button>
            </>
          )}
          <Button onClick={actions.openHelp}>How automations work</Button>
        </div>
      }
    >
      <DraftNotes drafts={drafts} />
      {registry?.found ? (
        <section className={styles.card}>
          <h2>
            {registry.tableLines > 0
              ? `Found AUTOMATIONS.md — 0 of ${registry.tableLines} table ${registry.tableLines === 1 ? 'line' : 'lines'} parsed`
              : 'Found AUTOMATIONS.md — it has no table rows yet'}
          </h2>
          <p>
            {registry.tableLines > 0
              ? 'The file exists, but no rows matched the format the parser understands. A table needs a header row with Name and Schedule columns, then one row per automation.'
              : 'The registry file exists but contains no markdown tables. Add a table with Name and Schedule columns — each row becomes a job here.'}
          </p>
          <AutomationsScheduleCheatsheet
            onUse={(scheduleMode) => actions.openRowComposer({ scheduleMode })}
          />
          <AutomationsSetupChecklist variant="diagnostic" coreRoot={snapshot.coreRoot} />
          <Button onClick={actions.copyTemplate}>
            {isTemplateCopied ? 'Copied' : 'Copy starter template'}
          </Button>
        </section>
      ) : (
        <section className={styles.card}>
          <h2>Automations are rows in your Core's registry file</h2>
          <p>
            Orrelin reads <code>AUTOMATIONS.md</code> from the connected Core and turns every
            markdown-table row into a scheduled job card. This Core does not have a registry yet —
            three steps and the table below comes alive.
          </p>
          <AutomationsSetupChecklist variant="missing" coreRoot={snapshot.coreRoot} />
        </section>
      )}
      {actionError && <ErrorNote message={actionError} />}
      <AutomationExampleRows />
    </Page>
  )
}
