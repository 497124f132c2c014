import type { SnapshotRecord } from '../../../shared/operations/types.ts'

/** What the Core's snapshot says about its jobs. */
export interface MonitorSnapshot {
  generatedAt: string
  coreRoot: string
  schedule: SnapshotRecord['kelvo']['schedule']
  issues: SnapshotRecord['ops']['issues']
}

export function readSnapshot(snapshot: SnapshotRecord | null): MonitorSnapshot | null {
  if (!snapshot) return null
  return {
    generatedAt: snapshot.generatedAt,
    coreRoot: snapshot.repo.root,
    schedule: snapshot.kelvo.schedule,
    issues: snapshot.ops.issues,
  }
}

/** The page keeps its snapshot as long as nothing changed; one asked for here may be newer. */
export function newerSnapshot(
  shared: MonitorSnapshot | null,
  own: MonitorSnapshot | null,
): MonitorSnapshot | null {
  if (!shared || !own) return shared ?? own
  return timeOf(own) > timeOf(shared) ? own : shared
}

function timeOf({ generatedAt }: MonitorSnapshot): number {
  return Date.parse(generatedAt) || 0
}

/** When the snapshot was made or last found unchanged, in words. */
export function formatAutomationsAge(time: number, now = Date.now()): string {
  if (!time) return 'unknown'
  const seconds = Math.max(0, Math.round((now - time) / 1000))
  if (seconds < 10) return 'just now'
  if (seconds < 60) return `${seconds}s ago`
  const minutes = Math.round(seconds / 60)
  return minutes < 60 ? `${minutes}m ago` : `${Math.round(minutes / 60)}h ago`
}
