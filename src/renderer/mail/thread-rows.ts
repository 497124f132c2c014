import { dequal } from 'dequal'
import type { ThreadChange } from '../../shared/mail/actions.ts'
import type { MailThreadMeta } from '../../shared/mail/types.ts'

/** Whether a change takes the thread out of the inbox. The others only mark it. */
export function leavesInbox(action: ThreadChange): action is 'archive' | 'trash' {
  return action === 'archive' || action === 'trash'
}

type Labelled = Pick<MailThreadMeta, 'labels' | 'unread'>
interface RemovedRow {
  index: number
  row: MailThreadMeta
}

const STAR = 'STARRED'
const UNREAD = 'UNREAD'

function withLabel(labels: string[], label: string): string[] {
  return labels.includes(label) ? labels : [...labels, label]
}

function withoutLabel(labels: string[], label: string): string[] {
  return labels.filter((one) => one !== label)
}

/** What a row looks like before the mailbox has confirmed the action. */
export function optimisticThreadPatch(
  action: ThreadChange,
): <Row extends Labelled>(row: Row) => Row {
  return (row) => {
    const { labels } = row
    if (action === 'star') return { ...row, labels: withLabel(labels, STAR) }
    if (action === 'unstar') return { ...row, labels: withoutLabel(labels, STAR) }
    if (action === 'mark-read') {
      return { ...row, unread: false, labels: withoutLabel(labels, UNREAD) }
    }
    if (action === 'mark-unread') return { ...row, unread: true, labels: withLabel(labels, UNREAD) }
    return row
  }
}

/** Puts removed rows back in their places. Those that are in the list again stay where they are. */
export function reinsertThreadRows(
  rows: readonly MailThreadMeta[],
  removed: readonly RemovedRow[],
): MailThreadMeta[] {
  const result = [...rows]
  for (const { index, row } of removed) {
    if (!result.some(({ id }) => id === row.id)) result.splice(index, 0, row)
  }
  return result
}

/** Reuses rows that are unchanged, or the whole list if all are, so that nothing is drawn again. */
export function keepKnownRows(
  known: readonly MailThreadMeta[],
  answered: readonly MailThreadMeta[],
): readonly MailThreadMeta[] {
  const byId = new Map(known.map((row) => [row.id, row]))
  const rows = answered.map((row) => {
    const before = byId.get(row.id)
    return before && dequal(before, row) ? before : row
  })
  const isSame = rows.length === known.length && rows.every((row, index) => row === known[index])
  return isSame ? known : rows
}
