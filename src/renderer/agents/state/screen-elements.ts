import type { RefObject } from 'react'
import { isTypingBeside } from '../../../shared/application/held-keys.ts'
import { scrollBehavior } from '../../widgets/motion.ts'

export const DOCK_ID = 'agents-chat-dock'
export const RAIL_ID = 'agents-recent-sessions'

/** Lets the screen's actions scroll to its elements, and focus its terminal. */
export function createScreenElements(root: RefObject<HTMLElement | null>) {
  const find = (selector: string) => root.current?.querySelector<HTMLElement>(selector)
  return {
    /** Scrolls to an element in the next frame, when it is drawn. */
    reveal(id: string, block: ScrollLogicalPosition = 'nearest'): void {
      root.current?.ownerDocument.defaultView?.requestAnimationFrame(() =>
        find(`#${CSS.escape(id)}`)?.scrollIntoView({ block, behavior: scrollBehavior() }),
      )
    },
    /** The terminal itself, not the field below it. */
    focusTerminal(): void {
      const dock = find(`#${DOCK_ID}`)
      if (!dock || isTypingBeside(dock)) return
      dock.querySelector<HTMLElement>('.xterm-helper-textarea')?.focus()
    },
  }
}

export type ScreenElements = ReturnType<typeof createScreenElements>
