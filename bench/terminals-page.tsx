import { FitAddon } from '@xterm/addon-fit'
import { Terminal } from '@xterm/xterm'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { emulatorOptions, loadGpuRenderer } from '../src/renderer/terminals/emulator.ts'
import { installProbe, type TerminalProbe } from '../src/renderer/terminals/probes.ts'
import { TerminalPane } from '../src/renderer/terminals/TerminalPane.tsx'

/**
 * Runs inside the app's own page, so that the pane and a bare emulator share the browser, the
 * bridge and the kind of session. Both fill the window in turn.
 */
interface Specimen {
  host: HTMLElement
  send(data: string): void
  close(): void
}

type SpecimenKind = 'pane' | 'bare'

function place(): HTMLElement {
  const host = document.createElement('div')
  host.style.cssText = 'position:fixed;inset:0;z-index:9999;background:black'
  document.body.append(host)
  return host
}

function probeOf(specimen: Specimen): TerminalProbe {
  const holder = [specimen.host, ...specimen.host.querySelectorAll('*')].find(
    (element) => '__KELVO_OS_TERMINAL_QA__' in element,
  )
  return (holder as unknown as { __KELVO_OS_TERMINAL_QA__: TerminalProbe }).__KELVO_OS_TERMINAL_QA__
}

async function openPane(): Promise<Specimen> {
  const host = place()
  const root = createRoot(host)
  const sessionId = await new Promise<string>((resolve) => {
    root.render(<TerminalPane embedded autoStart active visible onSession={resolve} />)
  })
  return {
    host,
    send: (data) => window.kelvoOS.terminalWrite(sessionId, data),
    close() {
      flushSync(() => root.unmount())
      host.remove()
    },
  }
}

/** A terminal of a page that has nothing but the emulator, and writes whatever comes. */
async function openBare(): Promise<Specimen> {
  const host = place()
  const terminal = new Terminal(emulatorOptions(host))
  const fitting = new FitAddon()
  terminal.loadAddon(fitting)
  terminal.open(host)
  loadGpuRenderer(terminal)
  fitting.fit()
  let sessionId = ''
  const unlisten = window.kelvoOS.onTerminalData(({ id, data }) => {
    if (id === sessionId) terminal.write(data)
  })
  sessionId = (await window.kelvoOS.terminalCreate()).id
  window.kelvoOS.terminalResize(sessionId, terminal.cols, terminal.rows)
  terminal.onData((data) => window.kelvoOS.terminalWrite(sessionId, data))
  const removeProbe = installProbe(host, terminal, { sessionId: () => sessionId, flush() {} })
  return {
    host,
    send: (data) => window.kelvoOS.terminalWrite(sessionId, data),
    close() {
      unlisten()
      removeProbe()
      void window.kelvoOS.terminalKill(sessionId)
      terminal.dispose()
      host.remove()
    },
  }
}

/** Timers are held back to 4 ms when they follow one another; messages are not. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

async function until(specimen: Specimen, shows: (text: string) => boolean, pause = nextTask) {
  const probe = probeOf(specimen)
  const deadline = performance.now() + 60_000
  while (!shows(probe.snapshot().visibleText.trimEnd())) {
    if (performance.now() > deadline) throw new Error('The terminal never showed what it should')
    await pause()
  }
}

const PROMPT = 'READY>'
const frame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))

async function open(kind: SpecimenKind): Promise<Specimen> {
  const specimen = await (kind === 'pane' ? openPane() : openBare())
  specimen.send(`exec env PS1='${PROMPT}' PROMPT_COMMAND= bash --norc\r`)
  await until(specimen, (text) => text.endsWith(`\n${PROMPT}`))
  return specimen
}

/** Milliseconds until the whole file was drawn, and the longest frame meanwhile. */
async function flood(kind: SpecimenKind, file: string) {
  const specimen = await open(kind)
  let longestFrame = 0
  let last = performance.now()
  let running = true
  const watch = async () => {
    while (running) {
      await frame()
      const now = performance.now()
      longestFrame = Math.max(longestFrame, now - last)
      last = now
    }
  }
  const watching = watch()
  const started = performance.now()
  specimen.send(`cat '${file}'\r`)
  await until(specimen, (text) => text.endsWith(`THE END\n${PROMPT}`), frame)
  const duration = performance.now() - started
  running = false
  await watching
  specimen.close()
  return { duration, longestFrame }
}

/** Milliseconds from a key press to the echoed character. */
async function echoes(kind: SpecimenKind, count: number): Promise<number[]> {
  const specimen = await open(kind)
  const keyboard = specimen.host.querySelector('textarea')!
  const times: number[] = []
  specimen.send('cat\r')
  await until(specimen, (text) => text.endsWith('cat'))
  await new Promise((resolve) => setTimeout(resolve, 100))
  for (let typed = 1; typed <= count; typed += 1) {
    const key = 'abcdefghij'[typed % 10]!
    const started = performance.now()
    const init = { key, keyCode: key.toUpperCase().charCodeAt(0), bubbles: true, cancelable: true }
    keyboard.dispatchEvent(new KeyboardEvent('keydown', init))
    await until(specimen, (text) => text.endsWith(key))
    times.push(performance.now() - started)
    keyboard.dispatchEvent(new KeyboardEvent('keyup', init))
    await new Promise((resolve) => setTimeout(resolve, 5 + (typed % 13)))
  }
  specimen.close()
  return times
}

/** Milliseconds from Ctrl+C in an endless flood to the prompt. */
async function interrupt(): Promise<number> {
  const specimen = await open('pane')
  specimen.send("yes $'\\e[32mgreen\\e[0m and plain'\r")
  await new Promise((resolve) => setTimeout(resolve, 1000))
  const started = performance.now()
  specimen.send('\x03')
  await until(specimen, (text) => text.endsWith(PROMPT))
  const duration = performance.now() - started
  specimen.close()
  return duration
}

/** Each shell leaves its process id in the file. */
async function openAndClose(count: number, pidFile: string): Promise<void> {
  for (let opened = 0; opened < count; opened += 1) {
    const specimen = await open('pane')
    specimen.send(`clear; echo $$ >> '${pidFile}'; echo noted\r`)
    await until(specimen, (text) => text.endsWith(`noted\n${PROMPT}`))
    specimen.close()
  }
}

export const terminalBench = { flood, echoes, interrupt, openAndClose }

declare global {
  interface Window {
    terminalBench: typeof terminalBench
  }
}
window.terminalBench = terminalBench
