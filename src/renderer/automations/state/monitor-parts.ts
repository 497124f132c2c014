import type { Store } from '../../workbench/store.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { MonitorSnapshot } from '../model/monitor-snapshot.ts'
import type { CoreJobs, MonitorList, MonitorTimes } from '../model/monitor-view.ts'
import type { AutomationRow } from '../model/rows.ts'
import type { MonitorState } from './monitor-state.ts'
import type { RegistryProbe } from './registry-file.ts'
import type { WorkspaceAutomationDrafts } from './use-drafts.ts'

/** What the monitor shows right now. */
export interface MonitorNow {
  snapshot: MonitorSnapshot
  /** While the Core is away, its jobs are left out: nothing is known of them. */
  isCoreAway: boolean
  drafts: WorkspaceAutomationDrafts
  /** What the Core's registry looks like; null while it isn't looked at. */
  registry: RegistryProbe | null
  core: CoreJobs
  /** The Core's jobs, then the drafts. */
  rows: readonly AutomationRow[]
  times: MonitorTimes
  list: MonitorList
}

/** What the actions can do with the monitor's elements. */
export interface MonitorScreen {
  /** Scrolls as soon as changes are drawn. An element that isn't there is passed over. */
  scrollTo(elementId: string, block: 'nearest' | 'center'): void
  focusFilter(): void
}

export interface MonitorParts {
  store: Store<MonitorState>
  now(): MonitorNow
  screen: MonitorScreen
  /** A snapshot that was begun after the call; null when none could be had. */
  refreshSnapshot(): Promise<MonitorSnapshot | null>
  openBoardroom(): void
  /** Tells screen readers what changed. The eye sees it anyway. */
  say: Say
}
