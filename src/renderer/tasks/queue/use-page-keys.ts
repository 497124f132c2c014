import type { RefObject } from 'react'
import { usePanelKeys } from '../../workbench/panel-keys.ts'
import { type PageKeyAction, pageKeyAction } from './row-keys.ts'

/** Rows with keys of their own. Of the screen's keys, only those for a new task work in them too. */
const ROWS = '[data-task-row], [data-suggestion-row]'

/** The keys of the whole screen. `act` answers whether it took the action. */
export function usePageKeys(
  panel: RefObject<HTMLElement | null>,
  active: boolean,
  act: (action: PageKeyAction) => boolean,
): void {
  usePanelKeys(panel, active, (_key, event) => {
    const action = pageKeyAction(event)
    if (!action) return false
    const isOfRow = action !== 'new-task' && (event.target as Partial<Element>).closest?.(ROWS)
    return !isOfRow && act(action)
  })
}
