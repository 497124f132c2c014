import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import type { ScheduleMode } from '../../../shared/schedules/picker.ts'
import { record, text, textList } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'
import { createStore, type Store } from '../../workbench/store.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'
import { AUTOMATION_SCOPES, AUTOMATION_SORTS, type Filters } from '../model/filters.ts'
import type { Acks } from '../model/seen-failures.ts'
import type { RegistryProbe } from './registry-file.ts'

/** What a new registry row begins with. */
export interface RowPrefill {
  name?: string
  schedule?: string
  scheduleMode?: ScheduleMode
  agentId?: string
  purpose?: string
}

export interface DraftRequest {
  mode: 'create' | 'edit'
  seed: Partial<WorkspaceAutomation>
}

type MonitorDialog =
  | { kind: 'registry'; jumpTo: string | null }
  | { kind: 'row'; prefill: RowPrefill | null }
  /** The draft belongs to the folder that was active when the dialog opened. */
  | ({ kind: 'draft'; folderId: string } & DraftRequest)
  | { kind: 'help' }

/** The filters of this window. Pins and seen failures are stored for all windows. */
type Search = Omit<Filters, 'pins' | 'acks'>

export interface MonitorState extends Search {
  runsCollapsed: boolean
  expandedRowId: string | null
  dialog: MonitorDialog | null
  /** The run's log that is open, maybe in front of another dialog. */
  log: { path: string; label: string } | null
  /** What was copied a moment ago. */
  copiedKey: string | null
  actionError: string | null
  refreshing: boolean
  recheck: 'idle' | 'pending' | RegistryProbe
  templateCopied: boolean
  openedRegistry: boolean
  liveCallout: boolean
  tourStep: number | null
  runsShowAll: boolean
  /** Only this job's runs are listed. */
  runsFilter: { rowId: string; label: string } | null
  createdRowName: string | null
}

export function readSearch(state: MonitorState): Search {
  const { query, agentFilter, scope, sort, newOnly, lateOnly } = state
  return { query, agentFilter, scope, sort, newOnly, lateOnly }
}

const SCOPE = 'orrelin.automations.scope'
const SORT = 'orrelin.automations.sort'
const RUNS_COLLAPSED = 'orrelin.automations.runs-collapsed'

/** How the operator likes the list; it outlives the view. */
type Preferences = Pick<MonitorState, 'scope' | 'sort' | 'runsCollapsed'>

export function createMonitorState(): Store<MonitorState> {
  const store = createStore<MonitorState>({
    ...loadPreferences(),
    query: '',
    agentFilter: null,
    newOnly: false,
    lateOnly: false,
    expandedRowId: null,
    dialog: null,
    log: null,
    copiedKey: null,
    actionError: null,
    refreshing: false,
    recheck: 'idle',
    templateCopied: false,
    openedRegistry: false,
    liveCallout: false,
    tourStep: null,
    runsShowAll: false,
    runsFilter: null,
    createdRowName: null,
  })
  let kept = store.get()
  store.subscribe(() => {
    const { scope, sort, runsCollapsed } = store.get()
    if (scope !== kept.scope) pageState.write(SCOPE, scope)
    if (sort !== kept.sort) pageState.write(SORT, sort)
    if (runsCollapsed !== kept.runsCollapsed)
      pageState.write(RUNS_COLLAPSED, runsCollapsed ? '1' : '0')
    kept = store.get()
  })
  return store
}

function loadPreferences(): Preferences {
  return {
    scope: AUTOMATION_SCOPES.find((scope) => scope === pageState.read(SCOPE)) ?? 'active',
    sort: AUTOMATION_SORTS.find((sort) => sort === pageState.read(SORT)) ?? 'next',
    runsCollapsed: pageState.read(RUNS_COLLAPSED) === '1',
  }
}

export const storedPins = createStoredRecord('orrelin.automations.pins', textList)

export const storedAcks = createStoredRecord('orrelin.automations.acks', (stored): Acks => {
  const acks = Object.entries(record(stored)).filter(([, seenAt]) => text(seenAt) !== '')
  return Object.fromEntries(acks) as Acks
})
