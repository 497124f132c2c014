import type { ItemKey } from '../../shared/page-state/types.ts'
import { pageState } from '../page-state.ts'

interface PageRoom {
  /** Nothing more of a reply under way will be heard. */
  leave(): void
}

const rooms = new Map<string, PageRoom>()

/**
 * All views of a room in this page join in the same talk. It goes on without any: behind another
 * folder, and when the chat's tab is closed.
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
