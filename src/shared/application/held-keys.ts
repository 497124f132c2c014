import { type HotkeyAction, hotkeyAction, type KeyPress, pageAction } from './hotkeys.ts'
import { meantKey } from './meant-key.ts'

const TYPING =
  'input:not([type="checkbox"], [type="radio"], [type="button"]), textarea, select, [contenteditable="true"], .xterm'

/** Whether a key goes into a text, a choice or a terminal. Elements of a torn-out window are of its own classes. */
export function isTypingTarget(target: EventTarget | null): boolean {
  const element = target as Partial<HTMLElement> | null
  return !!element?.isContentEditable || !!element?.closest?.(TYPING)
}

const MOVES = /^(?:Arrow\w+|Page\w+|Home|End|Tab|[ jk])$/i
const MOVING_ACTIONS: readonly (HotkeyAction | null)[] = [
  'previous-terminal',
  'next-terminal',
  'previous-tab',
  'next-tab',
]

/** Moving and typing go on while a key is held. All else happens once: nobody means to trash thirty mails. */
export function goesOn(press: KeyPress, isTyping: boolean): boolean {
  const action = hotkeyAction(press)
  if (action || pageAction(press, isTyping)) return MOVING_ACTIONS.includes(action)
  return isTyping || press.ctrlKey || press.metaKey || MOVES.test(meantKey(press))
}

/** To be called before anything else listens to the window's keys. */
export function stopHeldKeys(target: Window): void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat || goesOn(event, isTypingTarget(event.target))) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  target.addEventListener('keydown', onKeyDown, { capture: true })
}
