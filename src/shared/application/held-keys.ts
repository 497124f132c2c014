import { type HotkeyAction, hotkeyAction, type KeyPress, pageAction } from './hotkeys.ts'
import { meantKey } from './meant-key.ts'

const TYPING =
  'input:not([type="checkbox"], [type="radio"], [type="button"]), textarea, select, [contenteditable="true"], .xterm'

/** Whether keys go into a field or a terminal. Without `instanceof`, which fails across windows. */
export function isTypingTarget(target: EventTarget | null): boolean {
  const element = target as Partial<HTMLElement> | null
  return !!element?.isContentEditable || !!element?.closest?.(TYPING)
}

/** Whether somebody types outside of `place`: what took a while to start must not take the focus then. */
export function isTypingBeside(place: Element): boolean {
  const focused = place.ownerDocument.activeElement
  return !place.contains(focused) && isTypingTarget(focused)
}

const MOVES = /^(?:Arrow\w+|Page\w+|Home|End|Tab|[ jk])$/i
const MOVING_ACTIONS: readonly (HotkeyAction | null)[] = [
  'previous-terminal',
  'next-terminal',
  'previous-tab',
  'next-tab',
]

/** Whether a held key repeats: only to move or type. Else one long press trashes thirty mails. */
export function repeatsWhileHeld(press: KeyPress, isTyping: boolean): boolean {
  const action = hotkeyAction(press)
  if (action || pageAction(press, isTyping)) return MOVING_ACTIONS.includes(action)
  return isTyping || press.ctrlKey || press.metaKey || MOVES.test(meantKey(press))
}

/** Drops repeats of held keys that act once. Call it before anything else listens to the keys. */
export function stopHeldKeys(target: Window): void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat || repeatsWhileHeld(event, isTypingTarget(event.target))) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  target.addEventListener('keydown', onKeyDown, { capture: true })
}
