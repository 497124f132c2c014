import type { Terminal } from '@xterm/xterm'
import { pageState } from '../page-state.ts'
import { createLineReader } from './fresh-lines.ts'

export const SCREEN_READER_KEY = 'orrelin-os.terminal-screen-reader.v1'

const WAY_OUT = 'Control+Enter leaves it.'
const HINT = `${WAY_OUT} To hear what it prints, turn on "Screen reader in terminals" in Settings.`
const QUIET_MS = 300
/** How often output that goes on is looked at. */
const LOOK_MS = 1000
const LINES_LOOKED_AT = 80
const MOST_LINES_SAID = 20

export function saveScreenReader(on: boolean): void {
  pageState.write(SCREEN_READER_KEY, on ? '1' : '0')
}

/**
 * A terminal paints its text where no screen reader finds it. The emulator can write the screen down
 * a second time, at a cost with every line, and browsers don't tell who listens: so the operator says
 * it. New output is read out by the terminal that has the focus.
 */
export function followScreenReader(terminal: Terminal, host: HTMLElement): () => void {
  let stopReading: (() => void) | undefined
  const follow = () => {
    const isOn = pageState.read(SCREEN_READER_KEY) === '1'
    if (isOn === !!stopReading) return
    stopReading?.()
    stopReading = isOn ? readOut(terminal, host) : undefined
    terminal.options.screenReaderMode = isOn
    terminal.textarea!.ariaDescription = isOn ? WAY_OUT : HINT
  }
  terminal.textarea!.ariaDescription = HINT
  follow()
  const unsubscribe = pageState.subscribe(follow)
  return () => {
    unsubscribe()
    stopReading?.()
  }
}

/**
 * The emulator's own announcements hold every character that a program draws, and end after twenty
 * lines: agents draw more than that before they say a word. The style sheet silences them.
 */
function readOut(terminal: Terminal, host: HTMLElement): () => void {
  const read = createLineReader()
  const region = host.ownerDocument.createElement('div')
  region.role = 'log'
  region.dataset.spoken = ''
  host.append(region)
  let quiet: ReturnType<typeof setTimeout> | undefined
  let next: ReturnType<typeof setTimeout> | undefined
  let isTyping = false

  function look(isQuiet: boolean): void {
    clearTimeout(next)
    next = undefined
    if (!host.contains(host.ownerDocument.activeElement)) return
    const lines = read(lastLines(terminal), { isQuiet, isTyping })
    isTyping = false
    if (lines.length === 0) return
    const said = host.ownerDocument.createElement('p')
    const isCut = lines.length > MOST_LINES_SAID
    said.textContent = [isCut ? 'The end of much output:' : [], lines.slice(-MOST_LINES_SAID)]
      .flat(2)
      .join('\n')
    region.replaceChildren(said)
  }

  function lookSoon(): void {
    clearTimeout(quiet)
    quiet = setTimeout(look, QUIET_MS, true)
    next ??= setTimeout(look, LOOK_MS, false)
  }

  const listeners = [
    terminal.onWriteParsed(lookSoon),
    terminal.onKey(({ key }) => {
      // What Tab completes, and the commands that the arrows bring back, are read out.
      isTyping = key >= ' '
    }),
  ]
  // Reads out what came while the focus was elsewhere.
  host.addEventListener('focusin', lookSoon)
  return () => {
    for (const listener of listeners) listener.dispose()
    host.removeEventListener('focusin', lookSoon)
    clearTimeout(quiet)
    clearTimeout(next)
    region.remove()
  }
}

/** The end of the output. Lines that the emulator has wrapped are whole again. */
function lastLines({ buffer: { active } }: Terminal): string[] {
  const lines: string[] = []
  for (let row = Math.max(0, active.length - LINES_LOOKED_AT); row < active.length; row += 1) {
    const line = active.getLine(row)
    const text = line?.translateToString(!active.getLine(row + 1)?.isWrapped) ?? ''
    if (line?.isWrapped && lines.length > 0) lines.push(lines.pop() + text)
    else lines.push(text)
  }
  return lines
}
