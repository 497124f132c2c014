import { isTypingBeside } from '../../shared/application/held-keys.ts'
import { AGENT_NOT_FOUND, type TerminalExecPreset } from '../../shared/terminals/agent-presets.ts'
import { withoutControls } from '../../shared/terminals/typed-text.ts'
import type { TerminalSessionContext } from '../../shared/terminals/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { watchPlacement } from '../widgets/placement.ts'
import { agentWait } from './agent-wait.ts'
import { blinkCursor } from './cursor-blink.ts'
import { createEmulator } from './emulator.ts'
import { startableCommand, typeCommand } from './first-command.ts'
import { isTerminalSessionHeld } from './held-sessions.ts'
import { acceptImages } from './images.ts'
import { attachKeyboard } from './keyboard.ts'
import { createLinkProvider, opensLink, openTerminalLink } from './links.ts'
import { showInRoom } from './mirror-view.ts'
import { installProbe, readLines, tapOutput } from './probes.ts'
import {
  copyScreen,
  offerScreenCopies,
  type ScreenCopy,
  tellScreenSize,
  watchScreenSize,
} from './screen-copies.ts'
import { followScreenReader } from './screen-reader.ts'
import { createSessionClient } from './session-client.ts'
import { saveSnapshots } from './snapshots.ts'

export interface TerminalPaneProps {
  /** The pane sits inside another screen's layout; its scrollback isn't saved. */
  embedded?: boolean
  autoStart?: boolean
  /** The pane in front: it takes the focus and its output is drawn at once. */
  active?: boolean
  visible?: boolean
  cwd?: string
  /** Typed into a session that the pane created. */
  initialCommand?: string
  execPreset?: TerminalExecPreset
  /** Whether the session outlives the app, in place of what its folder's policy says. */
  persistent?: boolean
  /** The surface "agent" turns on the prompt composer. */
  sessionContext?: TerminalSessionContext
  /** Attach to this session instead of creating one. */
  attachSessionId?: string
  /** Only mirror that session. */
  attachReadOnly?: boolean
  /** First paint what the previous run left. */
  restoreHistory?: boolean
  /** Called once, when there is something on the screen. */
  onOutput?: () => void
  onSession?: (sessionId: string) => void
  /** There is no session: its agent isn't installed, say, or its folder is missing. */
  onNotStarted?: () => void
  onExit?: (sessionId: string, exitCode: number) => void
}

interface LivePaneParts {
  /** Always the latest: most of them may change while the session runs. */
  props(): TerminalPaneProps & { isMirror: boolean }
  /** Takes the focus instead of the emulator. */
  composer(): HTMLElement | null
  onReady(ready: boolean): void
  onExit(exitCode: number): void
  /** The agent that was to be started isn't installed. */
  onMissing(preset: TerminalExecPreset): void
  onStatus(text: string): void
  onDropOffer(offered: boolean): void
  onFind(): void
}

/** A program must have taken the whole paste in before the key that sends it. */
const TERMINAL_COMPOSER_ENTER_DELAY_MS = 140
const SMALLEST_HOST_PX = 40
const HAND_OVER_MS = 5000
/** The size of a mirrored session that no pane has shown yet. */
const START_SIZE = { cols: 120, rows: 28 }

/** Everything of a running terminal that React has no part in. */
export function createLivePane(host: HTMLElement, parts: LivePaneParts) {
  const { isMirror, embedded, attachSessionId } = parts.props()
  const isActive = () => parts.props().active ?? true
  const isVisible = () => parts.props().visible ?? true
  let stopped = false
  let closed = false
  let wasHeld = false
  let takesInput = !isMirror
  let stopOffering = () => {}
  /** What relative paths on the screen begin from. */
  let folder = parts.props().cwd

  const emulator = createEmulator(
    host,
    {
      cursorBlink: isActive(),
      linkHandler: { activate: openLink, allowNonHttpProtocols: true },
    },
    !isMirror,
  )
  const { terminal } = emulator
  const placeMirror = isMirror ? showInRoom(terminal, host) : undefined
  const firstOutput = terminal.onWriteParsed(() => {
    firstOutput.dispose()
    parts.props().onOutput?.()
  })

  const session = createSessionClient({
    bridge: kelvoOS,
    isMirror,
    write(text, onProcessed) {
      if (onProcessed) tapOutput(text)
      terminal.write(text, onProcessed)
    },
    isInFront: () => isActive() || host.contains(host.ownerDocument.activeElement),
    isVisible,
    onExit(id, exitCode) {
      if (stopped) return
      takesInput = false
      parts.onReady(false)
      parts.onExit(exitCode)
      parts.props().onExit?.(id, exitCode)
    },
  })

  function refit(): void {
    // A panel that is being hidden is low for a moment: its programs needn't squeeze into that.
    const isLow = host.clientWidth < SMALLEST_HOST_PX || host.clientHeight < SMALLEST_HOST_PX
    if (stopped || isLow || !isVisible()) return
    if (placeMirror) placeMirror()
    else {
      emulator.fit()
      session.resize(terminal.cols, terminal.rows)
    }
  }

  function takeFocus(): void {
    if (stopped || !isActive() || isModalOpen(host.ownerDocument)) return
    const composer = parts.composer()
    if (!composer) terminal.focus()
    // The operator may have gone on: a chat opens seconds after its button was pressed.
    else if (!isTypingBeside(host)) composer.focus()
  }

  function openLink(event: MouseEvent, text: string): void {
    if (!opensLink(event, terminal.hasSelection())) return
    // No `stopPropagation`: the emulator must hear of the release, or it would go on selecting text.
    event.preventDefault()
    openTerminalLink(text, folder).then(parts.onStatus, (error) =>
      parts.onStatus(errorMessage(error)),
    )
  }

  /** Without control characters, which could end the bracketed paste and run the rest as commands. */
  function paste(text: string): void {
    terminal.paste(withoutControls(text))
  }

  terminal.onData(session.send)
  terminal.registerLinkProvider(createLinkProvider(terminal, openLink))
  acceptImages(host, {
    isLive: () => !isMirror && session.sessionId() !== '',
    paste,
    send: session.send,
    focus: () => terminal.focus(),
    onStatus: parts.onStatus,
    onDropOffer: parts.onDropOffer,
  })

  function close(): void {
    if (closed) return
    closed = true
    stopOffering()
    session.stop(wasHeld)
    terminal.dispose()
  }

  terminal.onResize((size) => {
    if (!isMirror) tellScreenSize(session.sessionId(), size)
  })

  const stops = [
    isMirror
      ? watchScreenSize(attachSessionId!, ({ cols, rows }) => terminal.resize(cols, rows))
      : () => {},
    watchPlacement(
      host,
      () => {
        emulator.adopt().then(refit, () => {})
        refit()
        // A pane that was moved stays hidden until the frame after the next.
        const view = host.ownerDocument.defaultView
        view?.requestAnimationFrame(() => view.requestAnimationFrame(takeFocus))
      },
      refit,
    ),
    installProbe(host, terminal, session),
    blinkCursor(terminal, host),
    followScreenReader(terminal, host),
    attachKeyboard(terminal, host, {
      isActive,
      takesInput: () => takesInput,
      send: session.send,
      onFind: parts.onFind,
    }),
    embedded || isMirror
      ? () => {}
      : saveSnapshots(terminal, () => {
          const sessionId = session.sessionId()
          const data = sessionId && emulator.scrollback()
          if (data) kelvoOS.terminalSnapshotSave({ sessionId, data, active: isActive() })
        }),
  ]

  function untilDrawn(): Promise<void> {
    session.flush()
    return new Promise((resolve) => terminal.write('', resolve))
  }

  async function copy(): Promise<ScreenCopy> {
    await untilDrawn()
    const { cols, rows } = terminal
    const screen = { text: emulator.copy(), cols, rows, seq: session.processedSeq(), folder }
    if (stopped) close()
    return screen
  }

  async function read(): Promise<string> {
    await untilDrawn()
    return readLines(terminal, terminal.buffer.active.baseY)
  }

  async function showCopy(id: string): Promise<number> {
    session.expect(id)
    const shown = await copyScreen(id)
    if (!shown || stopped) return 0
    folder ??= shown.folder
    terminal.resize(shown.cols, shown.rows)
    terminal.write(shown.text)
    return shown.seq
  }

  async function restoreHistory(): Promise<void> {
    const snapshot = await kelvoOS.terminalRestoreSnapshot()
    if (stopped || !snapshot.ok) return
    const time = new Date(snapshot.savedAt).toLocaleString()
    terminal.write(snapshot.data)
    terminal.write(`\r\n\x1b[0m\x1b[2m── previous session · restored ${time} ──\x1b[0m\r\n\r\n`)
  }

  async function create(): Promise<string> {
    const { cwd, sessionContext, execPreset, persistent } = parts.props()
    const options = typeof persistent === 'boolean' ? { persistent } : undefined
    const created = await kelvoOS.terminalCreate(cwd, sessionContext, execPreset, options)
    const { id } = created
    folder = created.cwd
    if (stopped) {
      kelvoOS.terminalKill(id).catch(() => {})
      return id
    }
    session.expect(id)
    // Before the shell prints its prompt, which would be broken at another width.
    refit()
    return id
  }

  async function begin(): Promise<void> {
    // React mounts twice during development; the first pane is gone by now.
    await Promise.resolve()
    if (stopped) return
    const shownSeq = attachSessionId ? await showCopy(attachSessionId) : 0
    if (stopped) return
    if (isMirror) {
      if (!shownSeq) terminal.resize(START_SIZE.cols, START_SIZE.rows)
      session.mirror(shownSeq)
      parts.props().onSession?.(attachSessionId!)
      refit()
      return
    }
    if (!attachSessionId && parts.props().restoreHistory) await restoreHistory().catch(() => {})
    const command = attachSessionId ? '' : await startableCommand(parts.props().initialCommand)
    if (stopped) return
    const id = attachSessionId ?? (await create())
    if (stopped || !(await session.attach(id, shownSeq))) return
    stopOffering = offerScreenCopies(id, { copy, read })
    parts.onReady(true)
    parts.props().onSession?.(id)
    refit()
    // The pane had the focus when it was shown: whoever types beside it has moved on since.
    if (!isTypingBeside(host)) takeFocus()
    if (command) typeCommand(terminal, `${command}\r`, (line) => sendTo(id, line))
  }

  function sendTo(id: string, data: string): void {
    if (session.sessionId() === id) session.send(data)
  }

  begin().catch((error) => {
    takesInput = false
    if (stopped) return
    const reason = errorMessage(error)
    if (reason === AGENT_NOT_FOUND) parts.onMissing(parts.props().execPreset ?? 'claude')
    else terminal.write(`\r\n[terminal error] ${reason}\r\n`)
    parts.props().onNotStarted?.()
  })

  return {
    setPlace(active: boolean, visible: boolean): void {
      terminal.options.cursorBlink = active
      if (active || visible) session.flush()
      if (!active && !visible) return
      // In the next frame, since the dock shows the pane in this one.
      host.ownerDocument.defaultView?.requestAnimationFrame(() => {
        refit()
        takeFocus()
      })
    },

    find: emulator.find,

    endFind(): void {
      emulator.find('', 'here')
      terminal.focus()
    },

    /** False when the program asks something: Enter would decide it. */
    sendPrompt(prompt: string): boolean {
      const screen = readLines(terminal, terminal.buffer.active.baseY)
      if (agentWait(screen) === 'question') {
        parts.onStatus('Click the terminal and answer it first')
        return false
      }
      const id = session.sessionId()
      paste(prompt)
      setTimeout(() => sendTo(id, '\r'), TERMINAL_COMPOSER_ENTER_DELAY_MS)
      return true
    },

    stop(): void {
      stopped = true
      for (const stop of stops) stop()
      // The pane that takes the session over may still ask for what this one shows.
      wasHeld = isTerminalSessionHeld(session.sessionId())
      if (wasHeld) setTimeout(close, HAND_OVER_MS)
      else close()
    },
  }
}

export type LivePane = ReturnType<typeof createLivePane>

function isModalOpen(page: Document): boolean {
  return page.querySelector('dialog:modal, [aria-modal="true"], .view-launcher') !== null
}
