import { type KeyboardEvent, useRef } from 'react'
import { meantKey } from '../../shared/application/meant-key.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import styles from './AutomationsMonitor.module.css'
import { DraftsAloneView } from './DraftsAloneView.tsx'
import { EmptyView } from './EmptyView.tsx'
import { LoadingView } from './LoadingView.tsx'
import { MonitorDialogs } from './MonitorDialogs.tsx'
import { PopulatedView } from './PopulatedView.tsx'
import { MonitorContext } from './state/monitor-context.ts'
import { type MonitorSources, useMonitor } from './state/use-monitor.ts'

/** Elements without the monitor's shortcuts: a letter is text there, or means something else. */
const OWN_KEYS = 'input, textarea, select, [contenteditable="true"], dialog, [role="menu"]'

export function AutomationsMonitor(sources: MonitorSources) {
  const root = useRef<HTMLElement>(null)
  const { monitor, now } = useMonitor(root, sources)
  const { actions } = monitor
  const { snapshot, isCoreAway, drafts, registry } = now
  const isRegistryKnown = snapshot.schedule.total > 0 || registry?.found === true

  function onKeyDown(event: KeyboardEvent): void {
    const isModified = event.ctrlKey || event.metaKey || event.altKey
    if (isModified || (event.target as Element).closest(OWN_KEYS)) return
    const key = meantKey(event)
    if (key === '/') actions.focusFilter()
    else if (key === 'n' && (isRegistryKnown || drafts.isFolderWorkspace)) {
      actions.newAutomation()
    } else return
    event.preventDefault()
  }

  return (
    <MonitorContext value={monitor}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: shortcuts of everything inside. */}
      <section ref={root} className={styles.monitor} onKeyDown={onKeyDown}>
        {isCoreAway ? (
          <DraftsAloneView now={now} />
        ) : snapshot.schedule.total + drafts.items.length > 0 ? (
          <PopulatedView now={now} fetchedAt={sources.fetchedAt} />
        ) : drafts.loaded ? (
          <EmptyView now={now} />
        ) : (
          <LoadingView />
        )}
        <Toasts toaster={sources.toaster} spokenOnly />
        <MonitorDialogs
          now={now}
          isRegistryKnown={isRegistryKnown}
          refreshSnapshot={sources.refreshSnapshot}
        />
      </section>
    </MonitorContext>
  )
}
