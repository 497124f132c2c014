import type { MailThreadMeta } from '../../shared/mail/types.ts'

type Rows = readonly Pick<MailThreadMeta, 'id'>[]

/**
 * The thread one step from the cursor. Without a cursor, down leads to the first thread and up to the
 * last. `place` is where the cursor's thread stood before it left the list: the next ones are there.
 */
export function stepCursor(
  rows: Rows,
  cursor: string | null,
  step: 1 | -1,
  place = step > 0 ? 0 : rows.length,
): string | null {
  const index = rows.findIndex(({ id }) => id === cursor)
  const next = index >= 0 ? index + step : step > 0 ? place : place - 1
  return rows[Math.min(Math.max(next, 0), rows.length - 1)]?.id ?? null
}

/** The nearest thread that stays: below the cursor, else above it. */
export function cursorAfterRemoval(
  rows: Rows,
  cursor: string | null,
  removed: Rows,
): string | null {
  const index = rows.findIndex(({ id }) => id === cursor)
  const stays = ({ id }: { id: string }) => !removed.some((one) => one.id === id)
  const below = rows.slice(index + 1).find(stays)
  return (below ?? rows.slice(0, Math.max(index, 0)).findLast(stays))?.id ?? null
}

/** What a key acts on: the selected threads, else the one under the cursor. */
export function triageTargets<Row extends { id: string }>(
  rows: readonly Row[],
  selection: ReadonlySet<string>,
  cursor: string | null,
): readonly Row[] {
  const selected = rows.filter(({ id }) => selection.has(id))
  return selected.length > 0 ? selected : rows.filter(({ id }) => id === cursor)
}
