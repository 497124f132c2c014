import { randomUUID } from 'node:crypto'
import { cutText } from '../../shared/cut-text.ts'
import type { TeamChatMessage } from '../../shared/team/chat.ts'
import { record, text } from '../../shared/values.ts'

const BODY_MAX_CHARS = 4000
const AUTHOR_MAX_CHARS = 80
const ANONYMOUS = 'Operator'

/** A new message, as this machine dates it. Throws when it says nothing. */
export function newMessage(input: unknown): TeamChatMessage {
  const { body, authorId, authorName } = record(input)
  const said = cutText(storable(body), BODY_MAX_CHARS)
  if (!said) throw new Error('team-chat-db: message body required')
  return {
    id: randomUUID(),
    author_id: text(authorId) || null,
    author_name: cutText(storable(authorName), AUTHOR_MAX_CHARS) || ANONYMOUS,
    body: said,
    created_at: new Date().toISOString(),
  }
}

/** Takes out NUL characters, the only ones that PostgreSQL can't store. */
function storable(value: unknown): string {
  return text(value).replaceAll('\0', '').trim()
}

/** A row of either store, whoever wrote it. */
export function normalizeTeamChatRow(row: unknown): TeamChatMessage {
  const { id, author_id, author_name, body, created_at } = record(row)
  return {
    id: text(id),
    author_id: text(author_id) || null,
    author_name: text(author_name) || ANONYMOUS,
    body: cutText(text(body), BODY_MAX_CHARS),
    created_at: text(created_at),
  }
}
