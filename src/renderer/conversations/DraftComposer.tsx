import {
  type ComponentProps,
  createContext,
  type RefObject,
  useContext,
  useEffect,
  useSyncExternalStore,
} from 'react'
import { Composer } from '../widgets/Composer.tsx'
import type { TypedText } from '../workbench/typed-text.ts'
import { listenToWindowEvent } from '../workbench/window-events.ts'

type DraftComposerProps = Omit<ComponentProps<typeof Composer>, 'text' | 'onText'> & {
  draft: TypedText
}

/** The composer for a draft. It reads the text itself: typing doesn't draw the conversation again. */
export function DraftComposer({ draft, ...props }: DraftComposerProps) {
  const text = useSyncExternalStore(draft.subscribe, draft.text)
  return <Composer text={text} onText={draft.set} {...props} />
}

/** Calls `enter` whenever the operator comes to a room, also back from another window. */
export function useRoomEntry(isActive: boolean, enter: () => void): void {
  useEffect(() => {
    if (!isActive) return
    enter()
    window.addEventListener('focus', enter)
    return () => window.removeEventListener('focus', enter)
  }, [isActive, enter])
}

/** How often the operator has pressed the room that was open already, in this view of the chat. */
export const RoomPressesContext = createContext(0)

/** Focuses the field when the operator comes to its room, unless something there or a menu has the focus. */
export function useFocusOnEntry(field: RefObject<HTMLElement | null>, isActive: boolean): void {
  const presses = useContext(RoomPressesContext)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each press is an entry.
  useEffect(() => {
    if (!isActive) return
    const enter = () => {
      const element = field.current
      const focused = element?.ownerDocument.activeElement
      const room = element?.closest('section')
      if (!room?.contains(focused!) && !focused?.closest('[popover]')) element?.focus()
    }
    enter()
    // Once more in the next frame: until then, a panel that comes to the front is hidden.
    const frame = requestAnimationFrame(enter)
    const unlisten = listenToWindowEvent('orrelin:open-chat-room', enter)
    return () => {
      cancelAnimationFrame(frame)
      unlisten()
    }
  }, [field, isActive, presses])
}
