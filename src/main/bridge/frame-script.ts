import { forwardPresses } from '../../host/page/frame.ts'
import { stopHeldKeys } from '../../shared/application/held-keys.ts'
import { hotkeyAction, isBrowserCommand } from '../../shared/application/hotkeys.ts'

/** Runs in frames of another origin. What acts in the page must not act in the frame as well. */
stopHeldKeys(window)
forwardPresses((press) => hotkeyAction(press) !== null || isBrowserCommand(press))
