import type { KeyPress } from '../../../shared/application/hotkeys.ts'
import { meantKey } from '../../../shared/application/meant-key.ts'
import type { TaskStatus } from '../../../shared/tasks/types.ts'

/** What a key does to the row that has the focus. */
type RowKeyAction =
  | 'clear-selection'
  | 'next'
  | 'previous'
  | 'select'
  | 'details'
  | 'edit'
  | 'complete'
  | 'cycle-status'
  | 'today'
  | 'tomorrow'
  | 'cycle-priority'

const ROW_KEYS: Readonly<Record<string, RowKeyAction>> = {
  escape: 'clear-selection',
  arrowdown: 'next',
  j: 'next',
  arrowup: 'previous',
  k: 'previous',
  x: 'select',
  o: 'details',
  e: 'edit',
  d: 'complete',
  s: 'cycle-status',
  t: 'today',
  m: 'tomorrow',
  p: 'cycle-priority',
}

export type PageKeyAction = 'new-task' | 'clear-selection' | 'first' | 'last'

/** What a key does while no row has the focus. */
const PAGE_KEYS: Readonly<Record<string, PageKeyAction>> = {
  n: 'new-task',
  '/': 'new-task',
  escape: 'clear-selection',
  j: 'first',
  k: 'last',
}

function lookUp<Action>(keys: Readonly<Record<string, Action>>, press: KeyPress): Action | null {
  if (press.metaKey || press.ctrlKey || press.altKey) return null
  return keys[meantKey(press).toLowerCase()] ?? null
}

export const rowKeyAction = (press: KeyPress) => lookUp(ROW_KEYS, press)
export const pageKeyAction = (press: KeyPress) => lookUp(PAGE_KEYS, press)

export function nextStatus(status: TaskStatus): TaskStatus {
  if (status === 'open') return 'in_progress'
  return status === 'in_progress' ? 'blocked' : 'open'
}

/** The row that takes the place of one that left the list; null when the list is empty. */
export function successorOf(
  id: string,
  before: readonly string[],
  now: readonly string[],
): string | null {
  const listed = new Set(now)
  const at = before.indexOf(id)
  return (
    before.slice(at + 1).find((other) => listed.has(other)) ??
    before.slice(0, at).findLast((other) => listed.has(other)) ??
    now[0] ??
    null
  )
}
