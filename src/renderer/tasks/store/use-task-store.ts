import { useEffect, useMemo, useRef, useState } from 'react'
import { isClosed } from '../../../shared/tasks/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { useStore } from '../../workbench/store.ts'
import { dispatchTasksChanged } from '../../workbench/task-changes.ts'
import type { Say } from '../../workbench/toaster.ts'
import { useWindowEvent } from '../../workbench/window-events.ts'
import { createTaskStore } from './task-store.ts'

const POLL_MS = 30_000
/** The pause between loads in an outage: most are short, and hide the team's tasks meanwhile. */
const OUTAGE_PAUSE_MS = 5000
/** Quick changes, one after the other, are followed by one load. */
const CHANGES_PAUSE_MS = 250
const HEALTHY = ['ok', 'supabase', 'local']
const BACKEND_LABELS: Readonly<Record<string, string>> = {
  local: 'local queue',
  supabase: 'shared store',
}

/** The tasks of one screen. They are kept current while it is `enabled`. */
export function useTaskStore(announce: Say, enabled = true) {
  const [{ state, operations }] = useState(() =>
    createTaskStore({ bridge: kelvoOS, announce, tellChanged: dispatchTasksChanged }),
  )
  const { load } = operations
  useEffect(() => {
    if (!enabled) return
    void load()
    const timer = setInterval(load, POLL_MS)
    return () => clearInterval(timer)
  }, [enabled, load])
  const soon = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(soon.current), [])
  const loadSoon = () => {
    clearTimeout(soon.current)
    soon.current = setTimeout(load, CHANGES_PAUSE_MS)
  }
  useWindowEvent('orrelin:tasks-changed', loadSoon, enabled)

  const current = useStore(state, ({ loadSequence, inFlight, ...shown }) => shown)
  const { tasks, status, teamStatus, lastTaskRefreshAt } = current
  const isOut = status === 'local' && current.failure === 'outage'
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer is followed by another look.
  useEffect(() => {
    if (!enabled || !isOut) return
    const timer = setTimeout(load, OUTAGE_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [enabled, isOut, lastTaskRefreshAt, load])
  const openTasks = useMemo(() => tasks.filter((task) => !isClosed(task)), [tasks])
  const doneTasks = useMemo(() => tasks.filter((task) => task.status === 'done'), [tasks])
  return {
    ...current,
    ...operations,
    openTasks,
    doneTasks,
    ok: HEALTHY.includes(status),
    teamOk: HEALTHY.includes(teamStatus),
    backendLabel: BACKEND_LABELS[status] ?? 'queue',
  }
}

export type TaskQueue = ReturnType<typeof useTaskStore>
