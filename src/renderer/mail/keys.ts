import { useEffect, useRef } from 'react'
import { isTypingTarget } from '../../shared/application/held-keys.ts'
import type { KeyPress } from '../../shared/application/hotkeys.ts'
import { meantKey } from '../../shared/application/meant-key.ts'

const KEYS = {
  j: 'onNext',
  ArrowDown: 'onNext',
  k: 'onPrev',
  ArrowUp: 'onPrev',
  Enter: 'onOpen',
  o: 'onOpen',
  Escape: 'onBack',
  e: 'onArchive',
  '#': 'onTrash',
  s: 'onToggleStar',
  u: 'onToggleUnread',
  x: 'onToggleSelect',
  z: 'onUndo',
  r: 'onReply',
  c: 'onCompose',
  V: 'onToggleVip',
  S: 'onSummarize',
  T: 'onTriageSuggest',
  '/': 'onFocusSearch',
  '?': 'onPalette',
} as const

type MailKeyHandlers = Record<(typeof KEYS)[keyof typeof KEYS], () => void> & {
  onJumpSplit: (index: number) => void
}

type Press = KeyPress & Pick<KeyboardEvent, 'defaultPrevented' | 'target' | 'preventDefault'>

/** Knows elements by their methods: `instanceof` fails for those of a torn-out window. */
function elementOf(target: EventTarget | null): Element | null {
  return target && 'closest' in target ? (target as Element) : null
}

/** Whether single keys belong to something else there: a dialog, a menu, another panel, the explorer. */
function belongsElsewhere(target: EventTarget | null, own: Element | null): boolean {
  const element = elementOf(target)
  if (!element || own?.contains(element)) return false
  const place = element.closest('dialog, [role="menu"], [role="tree"], [data-panel-id]')
  return place !== null && !place.contains(own)
}

/** Whether Enter presses a focused button or link. Not a tab: the focused one is chosen already. */
function isPressedByEnter({ key, target }: Press): boolean {
  return key === 'Enter' && Boolean(elementOf(target)?.closest('button:not([role="tab"]), a'))
}

function takeMailKey(press: Press, handlers: MailKeyHandlers, own: Element | null): void {
  const { target } = press
  const meant = meantKey(press)
  const key = press.shiftKey && /^[a-z]$/.test(meant) ? meant.toUpperCase() : meant
  if (press.defaultPrevented || press.metaKey || press.ctrlKey || press.altKey) return
  if (isTypingTarget(target) || belongsElsewhere(target, own) || isPressedByEnter(press)) return
  if (/^[1-5]$/.test(key)) handlers.onJumpSplit(Number(key) - 1)
  else if (Object.hasOwn(KEYS, key)) handlers[KEYS[key as keyof typeof KEYS]]()
  else return
  press.preventDefault()
}

/** Lets single keys work the inbox wherever the focus is, unless something there takes them itself. */
export function useMailKeyboardShortcuts(active: boolean, handlers: MailKeyHandlers) {
  const root = useRef<HTMLDivElement>(null)
  const latest = useRef(handlers)
  latest.current = handlers
  useEffect(() => {
    if (!active) return
    const onKeyDown = (event: Event) =>
      takeMailKey(event as KeyboardEvent, latest.current, root.current)
    const gone = new AbortController()
    // The page's `window` hears no keys of a torn-out window: there, only the panel does.
    for (const hearer of [root.current?.closest('[data-panel-id]'), window]) {
      hearer?.addEventListener('keydown', onKeyDown, gone)
    }
    return () => gone.abort()
  }, [active])
  return root
}
