import { FRAME_BINDING_NAME, type FramePress } from '../wire.ts'

/**
 * Runs in frames that have a process of their own, in a world that their documents can't reach. The
 * page around them hears none of their events, so the host repeats there what it is told here.
 */
export function forwardPresses(takesKey: (press: KeyboardEvent) => boolean): void {
  const scope = globalThis as unknown as Record<string, (text: string) => void>
  const tell = (press: FramePress) => scope[FRAME_BINDING_NAME]?.(JSON.stringify(press))

  addEventListener(
    'pointerdown',
    ({ isTrusted, button, buttons, pointerType }) => {
      if (isTrusted) tell(['pointerdown', { button, buttons, pointerType }])
    },
    { capture: true },
  )
  addEventListener(
    'keydown',
    (event) => {
      const { isTrusted, key, code, keyCode, repeat, ctrlKey, metaKey, altKey, shiftKey } = event
      if (!isTrusted || !(ctrlKey || metaKey)) return
      const modifierAltGraph = event.getModifierState('AltGraph')
      const press = {
        key,
        code,
        keyCode,
        repeat,
        ctrlKey,
        metaKey,
        altKey,
        shiftKey,
        modifierAltGraph,
      }
      tell(['keydown', press])
      if (!takesKey(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}
