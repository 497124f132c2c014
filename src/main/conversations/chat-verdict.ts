import {
  type ChatEvent,
  chatEventWorthForwarding,
  readChatEvent,
} from '../../shared/conversations/chat-events.ts'
import { saysConversationIsGone } from '../../shared/conversations/markers.ts'
import type { ChatRun } from './chat-runs.ts'

const STDERR_TAIL_LENGTH = 4000
/** Far longer than any reply. A turn that goes beyond it ends: its program would flood the page. */
const REPLY_CHARACTERS = 4 * 1024 * 1024
/** Counted for each event on top of its text: a flood may come in very short or empty ones. */
const LEAST_CHARACTERS = 16

export const OVERFLOWED = 'chat output overflowed; stopping the turn'

interface Program {
  run: ChatRun
  /** Whether the program goes on with an earlier conversation. */
  resuming: boolean
  /** Whether another program could take over. May have to look for one. */
  hasNext(): Promise<boolean>
  /** Called when the program is busy with something that the page doesn't show. */
  working(): void
  /** Called when the program has given its outcome and should end by itself. */
  finished(): void
}

/**
 * Judges one program's work on a message: its events reach the page, or the next program takes over,
 * and nothing more of this one counts. Once the page has a part of the reply, no other program may
 * take over.
 */
export function createVerdict({ run, resuming, ...program }: Program) {
  let isLive = true
  let hasText = false
  let hasSucceeded = false
  let sentCharacters = 0
  let stderr = ''
  /** A failure without a reason, held back until the whole error output is there: it may tell why. */
  let silentFailure: ChatEvent | null = null
  let handOver: (reason: string) => void
  const handedOver = new Promise<string>((resolve) => {
    handOver = resolve
  })

  /**
   * The line in which a program says that it has lost the earlier conversation. No other program has it
   * either, so none takes over: the page must hear of it and start afresh.
   */
  function lostConversation(said = ''): string | undefined {
    if (!resuming || hasText) return undefined
    return `${said}\n${stderr}`.split('\n').find(saysConversationIsGone)?.trim()
  }

  /** Hands over to the next program. Answers false when the turn has to end with this one. */
  async function failOver(reason: string, said?: string): Promise<boolean> {
    const isPossible = () => isLive && !hasText && !run.isReleased() && !lostConversation(said)
    if (isPossible() && (await program.hasNext()) && isPossible()) {
      isLive = false
      handOver(reason)
    }
    return !isLive
  }

  function fail(text: string): void {
    if (!isLive || run.isReleased()) return
    run.send({ type: 'app_error', text: lostConversation() ?? text })
    run.end()
  }

  async function takeResult(event: ChatEvent, isError: boolean, text: string): Promise<void> {
    if (isError && (await failOver('returned an error', text))) return
    if (run.isReleased()) return
    const lost = isError && lostConversation(text)
    hasSucceeded = !isError
    run.send(lost ? { ...event, result: lost } : event)
    run.release()
  }

  return {
    /** Resolves to the reason when the next program should take over. */
    handedOver,
    isLive: () => isLive,
    failOver,
    fail,
    hearErrors(output: string): void {
      stderr = (stderr + output).slice(-STDERR_TAIL_LENGTH)
    },
    async take(event: ChatEvent): Promise<void> {
      if (!isLive || run.isReleased() || silentFailure || event.type === 'backend_session') return
      const moment = chatEventWorthForwarding(event) ? readChatEvent(event) : null
      if (!moment) return program.working()
      if (moment.kind === 'result') {
        program.finished()
        const { isError, text } = moment
        if (isError && resuming && !hasText && !text.trim()) silentFailure = event
        else await takeResult(event, isError, text)
        return
      }
      const isBlocked = moment.kind === 'limit' && moment.isBlocking
      if (isBlocked && (await failOver('plan limit reached'))) return
      hasText ||= (moment.kind === 'delta' || moment.kind === 'message') && moment.text !== ''
      const { length } = moment.kind === 'delta' ? moment.text : JSON.stringify(event)
      sentCharacters += length + LEAST_CHARACTERS
      if (sentCharacters > REPLY_CHARACTERS) fail(OVERFLOWED)
      else run.send(event)
    },
    /** Called when the program has ended. Answers whether it gave a reply. */
    async close(): Promise<boolean> {
      if (silentFailure) await takeResult(silentFailure, true, '')
      return hasSucceeded
    },
  }
}
