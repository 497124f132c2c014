import { useCallback, useRef, useState } from 'react'
import { kelvoOS } from '../../bridge.ts'
import { useWorkbench, useWorkspaceDock } from '../../workbench/dock-context.ts'
import { type MonitorSnapshot, newerSnapshot, readSnapshot } from '../model/monitor-snapshot.ts'

/** The page's snapshot, or one that was asked for here and is newer. */
export function useSnapshot() {
  const shared = useWorkbench((state) => readSnapshot(state.snapshot))
  const [own, setOwn] = useState<MonitorSnapshot | null>(null)
  const { getSnapshotFetchedAt } = useWorkspaceDock()
  const ownFetchedAt = useRef(0)

  const refresh = useCallback(async (): Promise<MonitorSnapshot | null> => {
    const askedAt = Date.now()
    try {
      let answer = await kelvoOS.getSnapshot()
      // A snapshot that was under way already may miss the change that this one is asked for.
      if (answer.startedAtMs < askedAt) answer = await kelvoOS.getSnapshot()
      const snapshot = readSnapshot(answer)
      ownFetchedAt.current = Date.now()
      setOwn((known) => newerSnapshot(known, snapshot))
      return snapshot
    } catch {
      return null
    }
  }, [])

  return {
    snapshot: newerSnapshot(shared, own),
    refresh,
    /** Milliseconds; 0 before the first answer. */
    fetchedAt: useCallback(
      () => Math.max(getSnapshotFetchedAt(), ownFetchedAt.current),
      [getSnapshotFetchedAt],
    ),
  }
}
