import { Button } from '../widgets/Button.tsx'
import { useClock } from '../widgets/clock.ts'
import styles from './AutomationsMonitor.module.css'
import { AutomationsMoreActionsMenu } from './MoreActionsMenu.tsx'
import { formatAutomationsAge } from './model/monitor-snapshot.ts'
import { useMonitorActions, useMonitorState } from './state/monitor-context.ts'
import type { MonitorNow } from './state/monitor-parts.ts'

interface MonitorHeaderActionsProps {
  now: MonitorNow
  fetchedAt: () => number
}

export function MonitorHeaderActions({ now, fetchedAt }: MonitorHeaderActionsProps) {
  const actions = useMonitorActions()
  const isRefreshing = useMonitorState((state) => state.refreshing)
  const isDigestCopied = useMonitorState((state) => state.copiedKey === 'digest')
  const { snapshot, drafts } = now
  const forFolder = drafts.isFolderWorkspace
    ? [
        {
          label: drafts.importing ? 'Importing…' : 'Import existing automations',
          title:
            "Read this folder's structured automation sources and save any new ones as disabled drafts",
          disabled: drafts.importing,
          onSelect: drafts.runImport,
        },
        {
          label: 'Set up with Oskin',
          title: 'Open Oskin to set up automations together',
          onSelect: actions.setUpWithOskin,
        },
      ]
    : []

  return (
    <div className={styles.headerActions}>
      <Freshness generatedAt={snapshot.generatedAt} fetchedAt={fetchedAt} />
      <Button
        // Truly disabled it would lose the focus; a second press does nothing anyway.
        aria-disabled={isRefreshing}
        aria-busy={isRefreshing}
        title="Rebuild the snapshot now instead of waiting for the 30s poll"
        onClick={actions.refresh}
      >
        {isRefreshing ? 'Refreshing…' : 'Refresh'}
      </Button>
      <Button
        look="primary"
        title={
          drafts.isFolderWorkspace
            ? 'Create a saved draft definition in this folder (n)'
            : 'Append a row to the registry without table syntax (n)'
        }
        onClick={() => actions.newAutomation()}
      >
        New automation
      </Button>
      <AutomationsMoreActionsMenu
        items={[
          ...forFolder,
          {
            label: 'Open registry',
            title: 'View or edit the raw AUTOMATIONS.md registry',
            onSelect: () => actions.openRegistryEditor(),
          },
          {
            label: isDigestCopied ? 'Digest copied ✓' : 'Copy health digest',
            title: 'Copy a plain-text health summary — counts, failed and late rows, next hour',
            onSelect: actions.copyDigest,
          },
          {
            label: 'How automations work',
            title: 'The model: registry, schedules, ownership, runs',
            onSelect: actions.openHelp,
          },
        ]}
      />
    </div>
  )
}

function Freshness({ generatedAt, fetchedAt }: { generatedAt: string; fetchedAt: () => number }) {
  const age = useClock(() => formatAutomationsAge(fetchedAt() || Date.parse(generatedAt)))
  return <small title={`Snapshot generated ${generatedAt}`}>Updated {age}</small>
}
