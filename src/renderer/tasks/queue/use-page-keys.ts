import type { RefObject } from 'react'
import { usePanelKeys } from '../../workbench/panel-keys.ts'
import { type PageKeyAction, pageKeyAction } from './row-keys.ts'

/** Their keys act on themselves; a new task can be caught from there too. */
const ROWS = '[data-task-row], [data-suggestion-row]'

/** Keys of the whole screen. `act` answers whether it did. */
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
