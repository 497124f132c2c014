import type { Terminal } from '@xterm/xterm'

const HALF_MS = 530
/** Half periods. After these without a move, the cursor stays in sight, as on desktops. */
const BEATS = 18

/**
 * Blinks the cursor of the terminal that has the focus. The emulator's own way is an animation, which
 * keeps the page drawing at every frame of the screen: most of the work of an idle app. The style
 * sheet goes by `data-cursor` instead.
 */
export function blinkCursor(terminal: Terminal, host: HTMLElement): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  let beats = 0

  function stop(): void {
    clearInterval(timer)
    timer = undefined
    delete host.dataset.cursor
  }

  function beat(): void {
    beats += 1
    if (beats > BEATS) stop()
    else if (beats % 2 === 1) host.dataset.cursor = 'off'
    else delete host.dataset.cursor
  }

  /** Called at each move, so that the cursor stays in sight while one types. */
  function begin(): void {
    beats = 0
    if (host.dataset.cursor) delete host.dataset.cursor
    if (host.contains(host.ownerDocument.activeElement)) timer ??= setInterval(beat, HALF_MS)
  }

  const moves = terminal.onCursorMove(begin)
  host.addEventListener('focusin', begin)
  host.addEventListener('focusout', stop)
  return () => {
    stop()
    moves.dispose()
    host.removeEventListener('focusin', begin)
    host.removeEventListener('focusout', stop)
  }
}
