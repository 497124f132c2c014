import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { useMinute } from '../../widgets/clock.ts'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useWorkspaceDock } from '../../workbench/dock-context.ts'
import { useStore } from '../../workbench/store.ts'
import type { Toaster } from '../../workbench/toaster.ts'
import { useRequest } from '../../workbench/use-request.ts'
import type { MonitorSnapshot } from '../model/monitor-snapshot.ts'
import { collectCoreJobs, listRows, monitorTimes } from '../model/monitor-view.ts'
import { buildDraftAutomationRows } from '../model/rows.ts'
import { pruneAcks } from '../model/seen-failures.ts'
import { createMonitorActions } from './actions.ts'
import type { MonitorNow } from './monitor-parts.ts'
import { createMonitorScreen } from './monitor-screen.ts'
import { createMonitorState, readSearch, storedAcks, storedPins } from './monitor-state.ts'
import { probeKey, probeRegistry } from './registry-file.ts'
import type { WorkspaceAutomationDrafts } from './use-drafts.ts'
import { useRegistryChanges, useStaleOnFocus } from './use-refreshes.ts'

export interface MonitorSources {
  snapshot: MonitorSnapshot
  drafts: WorkspaceAutomationDrafts
  refreshSnapshot: () => Promise<MonitorSnapshot | null>
  /** Milliseconds. */
  fetchedAt: () => number
  toaster: Toaster
}

/** Joins what the monitor shows with what the operator does about it. */
export function useMonitor(root: RefObject<HTMLElement | null>, sources: MonitorSources) {
  const { snapshot, drafts, refreshSnapshot, fetchedAt, toaster } = sources
  const { onNavigate } = useWorkspaceDock()
  const latest = useRef<MonitorNow>(null)
  const [monitor] = useState(() => {
    const store = createMonitorState()
    const actions = createMonitorActions({
      store,
      now: () => latest.current!,
      screen: createMonitorScreen(root),
      refreshSnapshot,
      openBoardroom: () => onNavigate('boardroom'),
      say: toaster.say,
    })
    return { store, actions }
  })
  const { store, actions } = monitor

  const search = useStore(store, readSearch)
  const pins = useStore(storedPins)
  const acks = useStore(storedAcks)
  const clock = useMinute()
  const isCoreAway = useIsCoreAway()
  const core = useMemo(() => collectCoreJobs(isCoreAway ? null : snapshot), [snapshot, isCoreAway])
  const times = useMemo(() => monitorTimes(core, clock), [core, clock])
  const rows = useMemo(
    () => [...core.rows, ...buildDraftAutomationRows(drafts.items)],
    [core, drafts.items],
  )
  const list = useMemo(
    () => listRows(rows, times, { ...search, pins, acks }),
    [rows, times, search, pins, acks],
  )
  const registry = useRegistryProbe(snapshot)
  const now: MonitorNow = { snapshot, isCoreAway, drafts, registry, core, rows, times, list }
  latest.current = now

  const { total } = snapshot.schedule
  useEffect(() => {
    const { runsFilter } = store.get()
    const isFiltering = core.rows.some(({ id }) => id === runsFilter?.rowId)
    store.set({ runsFilter: isFiltering ? runsFilter : null })
    storedAcks.change((acks) => pruneAcks(acks, core.rows))
    if (!isCoreAway) actions.greet(total, rows.length)
  }, [store, actions, isCoreAway, total, core, rows])
  useRegistryChanges(refreshSnapshot)
  useStaleOnFocus(refreshSnapshot, fetchedAt)
  return { monitor, now }
}

/** Says why the schedule is empty, as long as it is. */
function useRegistryProbe({ coreRoot, schedule, generatedAt }: MonitorSnapshot) {
  const key = schedule.total === 0 ? probeKey(coreRoot) : null
  const { value, refresh } = useRequest(key, () => probeRegistry(coreRoot))
  const probedFor = useRef(generatedAt)
  useEffect(() => {
    if (probedFor.current === generatedAt) return
    probedFor.current = generatedAt
    void refresh()
  }, [generatedAt, refresh])
  return value ?? null
}
