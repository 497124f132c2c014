import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { TerminalEvent } from '../../shared/terminals/types.ts'
import { queueBackgroundDraw } from './background-turns.ts'

type Bridge = Pick<
  KelvoOS,
  | 'terminalAck'
  | 'terminalKill'
  | 'terminalWrite'
  | 'terminalResize'
  | 'terminalConsumed'
  | 'onTerminalData'
  | 'onTerminalExit'
>

interface SessionClientParts {
  bridge: Bridge
  /** A mirror shows a session and never steers it. */
  isMirror: boolean
  /** Calls back once the text is processed. */
  write(text: string, onProcessed?: () => void): void
  /** In front, output is written as it comes. */
  isInFront(): boolean
  isVisible(): boolean
  onExit(sessionId: string, exitCode: number): void
}

const TERMINAL_FLUSH_MS = 125
/** A hidden pane gathers this much before it writes. It must stay within the session's low water. */
const TERMINAL_FLUSH_CHARS = 64 * 1024
const REPORT_MS = 16
/** After this much output the report is sent at once, since in a flood the session waits for it. */
const REPORT_CHARS = 64 * 1024

/** The page's end of one terminal session: order, replay, and the reports that pace it. */
export function createSessionClient(parts: SessionClientParts) {
  const { bridge, isMirror } = parts
  let sessionId = ''
  let attached = false
  let stopped = false
  let lastSeq = 0
  let early: TerminalEvent[] = []
  /** Output gathered while the pane is behind others. All batches but the last are full. */
  const batches: { text: string; seq: number }[] = []
  let awaitsTurn = false
  let endTurn = () => {}
  let flushTimer: ReturnType<typeof setTimeout> | undefined
  let processedSeq = 0
  let unreported = 0
  let reportTimer: ReturnType<typeof setTimeout> | undefined
  let size = ''
  /** Typed while the session was still starting; null from then on. */
  let typedAhead: string[] | null = []

  const subscriptions = [
    bridge.onTerminalData(({ id, seq, data }) => receive(id, { seq, kind: 'data', data })),
    bridge.onTerminalExit(({ id, seq, exitCode }) => receive(id, { seq, kind: 'exit', exitCode })),
  ]

  function begin(id: string): void {
    sessionId = id
    for (const data of typedAhead ?? []) bridge.terminalWrite(id, data)
    typedAhead = null
  }

  function receive(id: string, event: TerminalEvent): void {
    if (stopped || !id || id !== sessionId) return
    if (attached) apply(event)
    else early.push(event)
  }

  function catchUp(replayed: TerminalEvent[], shownSeq: number): void {
    lastSeq = processedSeq = shownSeq
    const events = [...replayed, ...early].sort((a, b) => a.seq - b.seq)
    early = []
    for (const event of events) apply(event)
    attached = true
  }

  function apply(event: TerminalEvent): void {
    if (!Number.isSafeInteger(event.seq) || event.seq <= lastSeq) return
    lastSeq = event.seq
    if (event.kind === 'data') show(event.data, event.seq)
    else end(event.exitCode)
  }

  function end(exitCode: number): void {
    flush()
    const ended = sessionId
    sessionId = ''
    parts.write(`\r\n[session exited ${exitCode}]\r\n`)
    parts.onExit(ended, exitCode)
  }

  function show(text: string, seq: number): void {
    if (parts.isInFront()) {
      flush()
      write(text, seq)
      return
    }
    const last = batches.at(-1)
    if (last && last.text.length < TERMINAL_FLUSH_CHARS) {
      last.text += text
      last.seq = seq
    } else batches.push({ text, seq })
    if (batches[0]!.text.length >= TERMINAL_FLUSH_CHARS) writeInTurn()
    else if (parts.isVisible()) flushTimer ??= setTimeout(flush, TERMINAL_FLUSH_MS)
  }

  function writeInTurn(): void {
    if (awaitsTurn) return
    awaitsTurn = true
    queueBackgroundDraw((done) => {
      awaitsTurn = false
      const batch = stopped ? undefined : batches.shift()
      if (!batch) return done()
      endTurn = done
      write(batch.text, batch.seq, done)
      if (batches.length > 0) writeInTurn()
    })
  }

  function flush(): void {
    clearTimeout(flushTimer)
    flushTimer = undefined
    if (stopped) return
    for (const { text, seq } of batches.splice(0)) write(text, seq)
  }

  function write(text: string, seq: number, onProcessed = () => {}): void {
    parts.write(text, () => {
      report(seq, text.length)
      onProcessed()
    })
  }

  function report(seq: number, length: number): void {
    if (stopped || seq <= processedSeq) return
    processedSeq = seq
    if (isMirror) return
    unreported += length
    if (unreported >= REPORT_CHARS) sendReport()
    else reportTimer ??= setTimeout(sendReport, REPORT_MS)
  }

  function sendReport(): void {
    clearTimeout(reportTimer)
    reportTimer = undefined
    unreported = 0
    if (sessionId && !stopped) bridge.terminalConsumed(sessionId, processedSeq)
  }

  return {
    sessionId: () => sessionId,

    processedSeq: () => processedSeq,

    /** Keeps what the session prints until `attach` or `mirror`. */
    expect: begin,

    /** Shows what is printed from now on, or after an event that is shown already. */
    mirror(shownSeq = 0): void {
      catchUp([], shownSeq)
    },

    /**
     * Takes the session over. False when it had ended, or the pane went away meanwhile. Pushes and
     * the answer share one ordered channel, so nothing can fall between replay and live output.
     */
    async attach(id: string, shownSeq = 0): Promise<boolean> {
      begin(id)
      const replay = await bridge.terminalAck(id)
      if (stopped) return false
      // An acknowledged session is forgotten at its exit, which may have come meanwhile.
      if (!replay.ok && !early.some((event) => event.kind === 'exit')) {
        sessionId = ''
        early = []
        throw new Error(`terminal replay ${replay.error || 'failed'}`)
      }
      if (replay.truncated) parts.write('\r\n[earlier startup output omitted]\r\n')
      catchUp(replay.events, shownSeq)
      lastSeq = Math.max(lastSeq, replay.throughSeq)
      return sessionId === id
    },

    send(data: string): void {
      if (isMirror) return
      if (!sessionId) return void typedAhead?.push(data)
      flush()
      bridge.terminalWrite(sessionId, data)
    },

    resize(cols: number, rows: number): void {
      const wanted = `${sessionId}:${cols}x${rows}`
      if (isMirror || !sessionId || wanted === size) return
      size = wanted
      bridge.terminalResize(sessionId, cols, rows)
    },

    flush,

    stop(keepRunning: boolean): void {
      stopped = true
      clearTimeout(flushTimer)
      clearTimeout(reportTimer)
      endTurn()
      for (const unsubscribe of subscriptions) unsubscribe()
      if (sessionId && !isMirror && !keepRunning) {
        // Work that outlives the app outlives its pane too: closing it by hand ends it by another call.
        bridge.terminalKill(sessionId, { keepWork: true }).catch(() => {})
      }
      sessionId = ''
    },
  }
}

export type SessionClient = ReturnType<typeof createSessionClient>
