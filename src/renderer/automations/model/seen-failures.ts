import type { AutomationRow } from './rows.ts'

/** Row id to the time of the last run that the operator has seen fail. */
export type Acks = Readonly<Record<string, string>>

type Failure = Pick<AutomationRow, 'id' | 'lastRun'>

/** Whether the operator has seen a job's failure. A later one is new again. */
export function isFailureAcknowledged(acks: Acks, { id, lastRun }: Failure): boolean {
  const seenAt = Date.parse(acks[id] ?? '')
  return !Number.isNaN(seenAt) && (lastRun?.tMs ?? 0) <= seenAt
}

export function toggleSeen(acks: Acks, row: Failure, now: number): Acks {
  if (!isFailureAcknowledged(acks, row)) return markSeen(acks, [row], now)
  const { [row.id]: _seen, ...others } = acks
  return others
}

export function markSeen(acks: Acks, rows: readonly Failure[], now: number): Acks {
  const seen = rows.map(({ id, lastRun }) => [id, lastRun?.ts ?? new Date(now).toISOString()])
  return { ...acks, ...Object.fromEntries(seen) }
}

export function newFailures<Row extends Pick<AutomationRow, 'id' | 'lastRun' | 'status'>>(
  rows: readonly Row[],
  acks: Acks,
): Row[] {
  return rows.filter((row) => row.status === 'failed' && !isFailureAcknowledged(acks, row))
}

/**
 * Drops the marks of jobs that are gone. Without any job there was no schedule to read yet, and
 * every mark stays.
 */
export function pruneAcks(acks: Acks, coreRows: readonly Pick<AutomationRow, 'id'>[]): Acks {
  if (coreRows.length === 0) return acks
  const ids = new Set(coreRows.map(({ id }) => id))
  const kept = Object.entries(acks).filter(([id]) => ids.has(id))
  return kept.length === Object.keys(acks).length ? acks : Object.fromEntries(kept)
}
