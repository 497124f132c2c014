import { assistantTextEvent } from '../../../shared/conversations/chat-events.ts'
import { isRecord, parseRecord, record, text } from '../../../shared/values.ts'
import {
  type ChatBackendAdapter,
  composeFallbackPrompt,
  createResultEmitter,
  textArgument,
} from './backend.ts'

export const kimiAdapter: ChatBackendAdapter = {
  label: 'Kimi',
  captureCap: 4 * 1024 * 1024,
  command: (turn) => ({
    args: [
      ...['-p', textArgument(composeFallbackPrompt(turn))],
      ...['--output-format', 'stream-json'],
    ],
    command: 'kimi -p (stream-json)',
    resuming: false,
    resumeDropped: false,
  }),
  createTranslator({ emit, now }) {
    const finish = createResultEmitter(emit, now)
    let reply = ''
    return {
      start: () => emit({ type: 'system', subtype: 'init', model: 'kimi-k3', speaker: 'Kimi' }),
      feedLine(line) {
        const event = parseRecord(line)
        if (!event) return
        const message = record(event.message)
        const role = typeof event.role === 'string' ? event.role : message.role
        if (role === 'assistant') {
          const said = kimiContentText(event.content ?? message.content)
          reply = said || reply
          emit(said ? assistantTextEvent(said) : { type: 'backend_activity' })
        } else if (role === 'meta') {
          const id = text(event.session_id)
          if (id) emit({ type: 'backend_session', backend: 'kimi', id })
        } else if (event.type === 'error' || (event.type === 'result' && event.is_error === true)) {
          finish(true, text(event.message) || text(event.result) || 'Kimi turn failed')
        } else {
          emit({ type: 'backend_activity' })
        }
      },
      /** `kimi` doesn't print that a turn succeeded: a clean exit after a reply says so. */
      onClose(code, signal) {
        if (code === 0 && !signal && reply) finish(false, reply)
      },
    }
  },
}

/** A message is a text, or a list of texts and blocks; thoughts and tool calls aren't shown. */
function kimiContentText(content: unknown): string {
  if (!Array.isArray(content)) return typeof content === 'string' ? content : ''
  return content
    .map((block) => {
      if (!isRecord(block)) return text(block)
      return (block.type ?? 'text') === 'text' ? text(block.text) : ''
    })
    .join('')
}
