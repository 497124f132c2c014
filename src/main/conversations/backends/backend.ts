import type { ChatEvent } from '../../../shared/conversations/chat-events.ts'
import { consultHistoryBlock, missedTurns } from '../recent-talk.ts'

/** One message to a coding agent, whichever answers it. */
export interface ChatTurn {
  /** Tells the agent who it is. */
  persona: string
  /** The conversation to go on with; only `claude` can. */
  sessionId: string
  prompt: string
  /** What was said before, as the page tells it. */
  history?: unknown
}

interface ChatCommand {
  args: string[]
  /** Written to the program's standard input. */
  input?: string
  /** The command as the command log shows it, without the prompt. */
  command: string
  resuming: boolean
  /** The session id was malformed, so the conversation starts afresh. */
  resumeDropped: boolean
}

/** Turns what a program prints into chat events. Made anew for each attempt. */
export interface ChatTranslator {
  start(): void
  /** A line of its standard output, trimmed and not empty. */
  feedLine(line: string): void
  onClose(code: number | null, signal: string | null): void
}

export interface ChatBackendAdapter {
  label: string
  /** The longest line of output, in characters. A longer one fails the turn. */
  captureCap: number
  command(turn: ChatTurn, surroundings: { cwd: string; credentialsFolder: string }): ChatCommand
  createTranslator(output: { emit: (event: ChatEvent) => void; now: () => number }): ChatTranslator
}

/**
 * Operators' messages and preambles travel as arguments. One that begins with a dash would be taken
 * for an option, and no argument can hold a NUL.
 */
export function textArgument(text: string): string {
  const safe = text.replaceAll('\0', '')
  return safe.startsWith('-') ? `\n${safe}` : safe
}

/** The message, behind what the program hasn't heard of the conversation. */
export function promptWithTalk({ prompt, history }: ChatTurn, isResuming: boolean): string {
  return consultHistoryBlock(isResuming ? missedTurns(history) : history) + prompt
}

/** Persona, earlier talk and message in one prompt, for programs that can't be given them apart. */
export function composeFallbackPrompt(turn: ChatTurn): string {
  const preamble = turn.persona.trim()
  const prompt = promptWithTalk(turn, false)
  return preamble ? `${preamble}\n\n---\n\nOperator message:\n${prompt}` : prompt
}

/** Emits the outcome, once per attempt, for programs that don't print it in the form of `claude`. */
export function createResultEmitter(emit: (event: ChatEvent) => void, now: () => number) {
  const startedAt = now()
  let isGiven = false
  return (isError: boolean, text: string) => {
    if (isGiven) return
    isGiven = true
    emit({
      type: 'result',
      subtype: isError ? 'error' : 'success',
      is_error: isError,
      duration_ms: now() - startedAt,
      result: text,
    })
  }
}
