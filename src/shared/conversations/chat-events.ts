import { isRecord, record, records, text } from '../values.ts'

/**
 * One event of a reply as it travels. Lines of a coding agent pass through as they were printed, so
 * nothing but `type` is sure: read an event with `readChatEvent`.
 */
export interface ChatEvent {
  type: string
  [field: string]: unknown
}

export interface ChatEventPush {
  /** The request id that the page chose. */
  chatId: string
  event: ChatEvent
}

export interface ToolUse {
  name: string
  input: Record<string, unknown>
}

/** What an event says, checked and in one form whichever program answers. */
export type ChatMoment =
  /**
   * A program took up the message. Only `claude` has a session to go on with; any other program names
   * itself in `speaker`.
   */
  | { kind: 'init'; model: string; sessionId: string; speaker: string }
  | { kind: 'delta'; text: string }
  /** A finished piece of the reply. Its text replaces the deltas since the last piece. */
  | { kind: 'message'; text: string; tools: ToolUse[] }
  | { kind: 'limit'; isBlocking: boolean; reason: string; resetsAt: unknown }
  /** The outcome. `text` is the whole last message, or what went wrong. */
  | {
      kind: 'result'
      isError: boolean
      text: string
      sessionId: string
      durationMs: number | null
      /** The program could not ask its service. The conversation is as it was. */
      isOutage: boolean
    }
  | { kind: 'working' }
  /** The next program takes over; nothing of the former one follows. */
  | { kind: 'switching'; text: string }
  | { kind: 'error'; text: string }
  /** `code` is null when a signal ended the program. */
  | { kind: 'exit'; code: number | null; signal: string; stderr: string }

/** Null for an event that says nothing about the reply. */
export function readChatEvent(event: unknown): ChatMoment | null {
  const fields = record(event)
  switch (fields.type) {
    case 'system':
      return fields.subtype === 'init'
        ? {
            kind: 'init',
            model: text(fields.model),
            sessionId: text(fields.session_id),
            speaker: text(fields.speaker),
          }
        : null
    case 'stream_event':
      return readDelta(record(fields.event))
    case 'assistant':
      return readMessage(record(fields.message).content)
    case 'rate_limit_event':
      return readLimit(fields)
    case 'result':
      return readResult(fields)
    case 'app_progress':
      return fields.activity === 'switching'
        ? { kind: 'switching', text: text(fields.text) }
        : { kind: 'working' }
    case 'app_error':
      return { kind: 'error', text: text(fields.text) }
    case 'app_exit':
      return {
        kind: 'exit',
        code: typeof fields.code === 'number' ? fields.code : null,
        signal: text(fields.signal),
        stderr: text(fields.stderr),
      }
    default:
      return null
  }
}

const BACKEND_EVENTS = ['system', 'stream_event', 'assistant', 'rate_limit_event', 'result']

/**
 * Whether an event of a program belongs to the reply. All else, such as what its tools read, counts
 * as being busy and stays out of the page.
 */
export function chatEventWorthForwarding(event: ChatEvent): boolean {
  return BACKEND_EVENTS.includes(event.type) && readChatEvent(event) !== null
}

function readDelta(event: Record<string, unknown>): ChatMoment | null {
  const delta = record(event.delta)
  return event.type === 'content_block_delta' &&
    delta.type === 'text_delta' &&
    typeof delta.text === 'string'
    ? { kind: 'delta', text: delta.text }
    : null
}

function readMessage(content: unknown): ChatMoment {
  const blocks = records(content)
  return {
    kind: 'message',
    text: blocks.map((block) => (block.type === 'text' ? text(block.text) : '')).join(''),
    tools: blocks
      .filter((block) => block.type === 'tool_use' && text(block.name))
      .map((block) => ({ name: text(block.name), input: record(block.input) })),
  }
}

const BLOCKING_LIMITS = ['rejected', 'over_limit', 'denied']

function readLimit(event: Record<string, unknown>): ChatMoment {
  const info = record(event.rate_limit_info)
  const status = text(info.status) || text(event.status)
  return {
    kind: 'limit',
    isBlocking: BLOCKING_LIMITS.includes(status.toLowerCase()),
    reason:
      [info.reason, info.message, info.overageDisabledReason, event.reason]
        .map((reason) => text(reason).trim())
        .find(Boolean) ?? '',
    resetsAt:
      info.reset_at ??
      info.resets_at ??
      info.resetAt ??
      info.resetsAt ??
      event.reset_at ??
      event.resets_at,
  }
}

function readResult(event: Record<string, unknown>): ChatMoment {
  const isError = event.is_error === true
  return {
    kind: 'result',
    isError,
    text: text(event.result) || (isError ? listedErrors(event.errors) : ''),
    sessionId: text(event.session_id),
    durationMs: typeof event.duration_ms === 'number' ? event.duration_ms : null,
    isOutage: event.terminal_reason === 'api_error',
  }
}

/** Some failures are told in a list beside the empty result. */
function listedErrors(errors: unknown): string {
  if (!Array.isArray(errors)) return ''
  return errors
    .map((error) => text(isRecord(error) ? error.message : error))
    .filter(Boolean)
    .join('\n')
}

export function textDeltaEvent(delta: string): ChatEvent {
  return {
    type: 'stream_event',
    event: { type: 'content_block_delta', delta: { type: 'text_delta', text: delta } },
  }
}

export function assistantTextEvent(message: string): ChatEvent {
  return {
    type: 'assistant',
    message: { role: 'assistant', content: [{ type: 'text', text: message }] },
  }
}
