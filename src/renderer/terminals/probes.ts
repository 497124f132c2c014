import type { Terminal } from '@xterm/xterm'

/** For tests and tools that drive the page from outside: a terminal's canvas has no text to read. */
export interface TerminalProbe {
  snapshot(): {
    sessionId: string
    rows: number
    cols: number
    baseY: number
    viewportY: number
    cursorY: number
    visibleText: string
  }
  scrollToLine(line: number): void
  scrollToBottom(): void
  repaint(): void
}

const PROBE = '__KELVO_OS_TERMINAL_QA__'
const TAP = '__KELVO_OS_TERMINAL_TAP__'
const TAP_SWITCH = '__KELVO_OS_TERMINAL_TAP_ENABLED__'
const TAP_UNITS = 4000

type ProbeHolder = { [PROBE]?: TerminalProbe }

export function installProbe(
  host: HTMLElement,
  terminal: Terminal,
  session: { sessionId(): string; flush(): void },
): () => void {
  const probe: TerminalProbe = {
    snapshot() {
      session.flush()
      const { baseY, viewportY, cursorY } = terminal.buffer.active
      const { rows, cols } = terminal
      const visibleText = readLines(terminal, viewportY)
      return { sessionId: session.sessionId(), rows, cols, baseY, viewportY, cursorY, visibleText }
    },
    scrollToLine: (line) => terminal.scrollToLine(Math.max(0, Math.round(line))),
    scrollToBottom: () => terminal.scrollToBottom(),
    repaint: () => terminal.refresh(0, terminal.rows - 1),
  }
  const holders = [window, host] as unknown as ProbeHolder[]
  for (const holder of holders) holder[PROBE] = probe
  return () => {
    for (const holder of holders) if (holder[PROBE] === probe) delete holder[PROBE]
  }
}

/** A screenful of lines from the `first` on, without colours. */
export function readLines({ buffer, rows }: Terminal, first: number): string {
  const read = (_: unknown, row: number) => buffer.active.getLine(first + row)
  return Array.from({ length: rows }, read)
    .map((line) => line?.translateToString(true) ?? '')
    .join('\n')
}

export function tapOutput(data: string): void {
  const page = window as unknown as Record<string, unknown>
  if (page[TAP_SWITCH]) page[TAP] = `${page[TAP] ?? ''}${data}`.slice(-TAP_UNITS)
}
