import type { ItemKey } from '../../shared/page-state/types.ts'
import { pageState } from '../page-state.ts'

interface PageRoom {
  /** Called when the page closes: nothing more of a reply under way will be heard. */
  leave(): void
}

const rooms = new Map<string, PageRoom>()

/**
 * All views of a room in this page share the same talk. It goes on without any view: while the operator
 * is in another workspace, and after the chat's tab was closed.
 */
export function shareRoom<Room extends PageRoom>(key: ItemKey, make: () => Room): Room {
  const room = (rooms.get(key) as Room | undefined) ?? make()
  rooms.set(key, room)
  return room
}

window.addEventListener('pagehide', () => {
  for (const room of rooms.values()) room.leave()
  pageState.flushAll()
})
