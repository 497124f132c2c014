import { assistantTextEvent, textDeltaEvent } from '../../../shared/conversations/chat-events.ts'
import { parseRecord, record, text } from '../../../shared/values.ts'
import {
  type ChatBackendAdapter,
  composeFallbackPrompt,
  createResultEmitter,
  textArgument,
} from './backend.ts'

export const codexAdapter: ChatBackendAdapter = {
  label: 'Codex',
  captureCap: 4 * 1024 * 1024,
  command: (turn, { cwd }) => ({
    args: [
      ...['exec', '--json', '--sandbox', 'read-only', '--skip-git-repo-check'],
      ...['-c', 'approval_policy="never"', '-c', 'model_reasoning_effort="low"'],
      ...['--cd', cwd],
      textArgument(composeFallbackPrompt(turn)),
    ],
    command: 'codex exec --json (read-only sandbox)',
    resuming: false,
    resumeDropped: false,
  }),
  createTranslator({ emit, now }) {
    const finish = createResultEmitter(emit, now)
    const seen = new Map<string, string>()
    let reply = ''
    /** The last error. The turn may succeed yet: `codex` reports each failed attempt to connect. */
    let problem = ''

    /** Each event holds the whole message so far; a page wants what is new. */
    function takeMessage(item: Record<string, unknown>, isComplete: boolean): void {
      const message = typeof item.text === 'string' ? item.text : ''
      if (!message) return
      const id = text(item.id) || 'agent_message'
      const before = seen.get(id) ?? ''
      const delta = message.startsWith(before) ? message.slice(before.length) : message
      if (delta) emit(textDeltaEvent(delta))
      seen.set(id, message)
      reply = message
      if (isComplete) emit(assistantTextEvent(message))
    }

    return {
      start: () =>
        emit({ type: 'system', subtype: 'init', model: 'gpt-5.6-diz', speaker: 'Codex' }),
      feedLine(line) {
        const event = parseRecord(line)
        if (typeof event?.type !== 'string') return
        const item = record(event.item)
        const isMessage = [item.item_type, item.type].includes('agent_message')
        if (event.type === 'thread.started') {
          const id = text(event.thread_id)
          if (id) emit({ type: 'backend_session', backend: 'codex', id })
        } else if (/^item\.(?:started|updated|completed)$/.test(event.type) && isMessage) {
          takeMessage(item, event.type === 'item.completed')
        } else if (event.type === 'turn.completed') {
          finish(false, reply)
        } else if (event.type === 'turn.failed') {
          finish(true, readProblem(record(event.error)) || problem || 'Codex turn failed')
        } else {
          if (event.type === 'error') problem = readProblem(event)
          emit({ type: 'backend_activity' })
        }
      },
      onClose() {
        if (problem) finish(true, problem)
      },
    }
  },
}

/** The message of an error. If that is the service's answer as JSON, the message in it. */
function readProblem({ message }: Record<string, unknown>): string {
  const answer = record(parseRecord(text(message))?.error)
  return text(answer.message) || text(message)
}
