import { waitOfSession } from '../../terminals/agent-wait.ts'
import { copyTextToClipboard } from '../../widgets/copy-text.ts'
import type { AgentsParts } from '../state/agents-parts.ts'

/** The pane types its launch command a moment after it is attached; the program then takes a while. */
const STARTER_TYPE_DELAY_MS = 2200
/** How often to look for the program's prompt: it may first ask whether it can trust the folder. */
const PROMPT_POLL_MS = 300
/** A program that shows no known prompt for so long must be one whose prompt looks otherwise. */
const PROMPT_WAIT_MS = 15_000
const STARTER_CLIPBOARD_FALLBACK_MS = 7000

/**
 * Types a prompt into the dock's session, and into no other. It never presses Enter: that is for the
 * operator to do.
 */
export function createStarter({ state, bridge, announce }: AgentsParts, focusTerminal: () => void) {
  /** Whether the program takes in what is typed. */
  let isReady = false
  let queued: { agentId: string; text: string } | null = null
  let typing: ReturnType<typeof setTimeout> | undefined
  let fallback: ReturnType<typeof setTimeout> | undefined

  function typeIntoChat(text: string): boolean {
    const sessionId = state.get().dock?.sessionId
    if (!isReady || !sessionId || !text) return false
    try {
      bridge.terminalWrite(sessionId, text)
    } catch {
      return false
    }
    focusTerminal()
    return true
  }

  /** Waits for the program's prompt: what is typed into a question is lost, or answers it. */
  async function awaitPrompt(sessionId: string, endsAt: number): Promise<void> {
    const wait = await waitOfSession(sessionId)
    const { dock } = state.get()
    if (dock?.sessionId !== sessionId || dock.hasEnded) return
    if (wait === 'prompt' || (!wait && Date.now() >= endsAt)) typeQueued()
    else typing = setTimeout(awaitPrompt, PROMPT_POLL_MS, sessionId, endsAt)
  }

  function typeQueued(): void {
    isReady = true
    const isForThis = queued?.agentId === state.get().dock?.agentId
    if (!queued || !isForThis || !typeIntoChat(queued.text)) return
    drop()
    announce('Starter typed into the session — press Enter to send.')
  }

  async function copyQueued(): Promise<void> {
    if (!queued) return
    const { dock } = state.get()
    if (dock?.sessionId && !dock.hasEnded && !isReady) {
      fallback = setTimeout(copyQueued, STARTER_CLIPBOARD_FALLBACK_MS)
      return
    }
    const { text } = queued
    drop()
    announce(
      (await copyTextToClipboard(text))
        ? 'Could not type the starter into the session — copied to your clipboard instead.'
        : 'Could not type the starter into the session — select and copy it from the card.',
    )
  }

  function drop(): void {
    queued = null
    clearTimeout(fallback)
  }

  function forgetSession(): void {
    isReady = false
    clearTimeout(typing)
  }

  return {
    isReady: () => isReady,
    typeIntoChat,
    forgetSession,
    drop,
    /** Keeps a prompt for the next session of an agent. */
    queuePrompt(agentId: string, text: string): void {
      drop()
      queued = { agentId, text }
      fallback = setTimeout(copyQueued, STARTER_CLIPBOARD_FALLBACK_MS)
    },
    awaitSession(sessionId: string): void {
      forgetSession()
      const endsAt = Date.now() + PROMPT_WAIT_MS
      typing = setTimeout(awaitPrompt, STARTER_TYPE_DELAY_MS, sessionId, endsAt)
    },
  }
}
