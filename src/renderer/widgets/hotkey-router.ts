import { type RefObject, useEffect, useRef } from 'react'
import type { HotkeyAction, PageAction } from '../../shared/application/hotkeys.ts'

export type Action = HotkeyAction | PageAction

/** Answers true when it has acted; the action then goes no further. */
type ActionHandler = (action: Action) => boolean

/** Shortcuts that work everywhere, even in a dialog that doesn't handle them. */
const REACHES_PAST_DIALOGS: readonly Action[] = ['command-palette', 'take-note']

interface Dialog {
  holdsFocus: () => boolean
  handle: ActionHandler
}

/**
 * One road for every shortcut: the dialog that holds the focus, then the active screen, then the
 * shell. The first to answer true ends it. A dialog keeps what it doesn't know from acting behind it.
 */
export function createHotkeyRouter() {
  const dialogs: Dialog[] = []
  const screens: ActionHandler[] = []
  const shells: ActionHandler[] = []

  function addTo<T>(list: T[], item: T): () => void {
    list.push(item)
    return () => {
      const index = list.indexOf(item)
      if (index >= 0) list.splice(index, 1)
    }
  }

  return {
    addDialog: (dialog: Dialog) => addTo(dialogs, dialog),
    addScreen: (handle: ActionHandler) => addTo(screens, handle),
    addShell: (handle: ActionHandler) => addTo(shells, handle),
    route(action: Action): boolean {
      const dialog = dialogs.findLast((candidate) => candidate.holdsFocus())
      if (dialog) {
        if (dialog.handle(action)) return true
        if (!REACHES_PAST_DIALOGS.includes(action)) return false
      } else if (screens.toReversed().some((handle) => handle(action))) {
        return true
      }
      return shells.toReversed().some((handle) => handle(action))
    },
  }
}

export const hotkeyRouter = createHotkeyRouter()

function useLatest(handler: ActionHandler): ActionHandler {
  const latest = useRef(handler)
  latest.current = handler
  return useRef<ActionHandler>((action) => latest.current(action)).current
}

/** A modal dialog also counts as focused when its focused element was just disabled or removed. */
function holdsFocus(dialog: HTMLElement | null): boolean {
  const { activeElement, body } = document
  if (!dialog) return false
  return dialog.contains(activeElement) || (activeElement === body && dialog.matches(':modal'))
}

/** For a dialog: `toggle-focus` is ⌘Enter, which most dialogs take as their main button. */
export function useDialogHotkeys(
  dialog: RefObject<HTMLElement | null>,
  handler: ActionHandler = () => false,
): void {
  const handle = useLatest(handler)
  useEffect(
    () =>
      hotkeyRouter.addDialog({
        holdsFocus: () => holdsFocus(dialog.current),
        handle,
      }),
    [dialog, handle],
  )
}

/** For a screen or pane: heard only while `active`. */
export function useScreenHotkeys(active: boolean, handler: ActionHandler): void {
  const handle = useLatest(handler)
  useEffect(() => {
    if (active) return hotkeyRouter.addScreen(handle)
  }, [active, handle])
}
