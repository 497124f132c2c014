import { forwardPresses } from '../../host/page/frame.ts'
import { isBrowserCommand } from '../../shared/application/browser-keys.ts'
import { stopHeldKeys } from '../../shared/application/held-keys.ts'
import { hotkeyAction } from '../../shared/application/hotkeys.ts'

/** Runs in frames of another origin. What acts in the page must not act in the frame as well. */
stopHeldKeys(window)
addEventListener('keydown', (event) => {
  if (isBrowserCommand(event)) event.preventDefault()
})
forwardPresses((press) => hotkeyAction(press) !== null || isBrowserCommand(press))
