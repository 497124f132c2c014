import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import { TEAM_ROOM_ID, type TeamChatMessage } from '../../shared/team/chat.ts'
import { boundedCount, errorMessage, record, text } from '../../shared/values.ts'
import { closeToOthers } from '../application/files.ts'
import type { Handlers } from '../application/handlers.ts'
import { appendPrivateLine, readLastRows } from '../application/json-lines.ts'
import { sendTo } from '../application/windows.ts'
import { MessageRefused, newMessage, normalizeTeamChatRow } from './chat-messages.ts'
import type { TeamChatStore } from './team-chat-db.ts'

const MOST_MESSAGES = 500
const MESSAGES = 100
const ROOM_MAX_CHARS = 40

interface ChatParts {
  store: TeamChatStore
  /** Keeps what is said while the team's database is out of reach. It stays there. */
  localFile: string
  /** Starts to listen with the first call, and answers whether new messages are heard of. */
  hearMessages(): boolean
}

export function chatHandlers({
  store,
  localFile,
  hearMessages,
}: ChatParts): Handlers<'chat:teamList' | 'chat:teamPost'> {
  closeToOthers(localFile)
  return {
    'chat:teamList': async (page, givenRoom, givenLimit) => {
      // A page that comes later has missed the last change.
      if (hearMessages()) sendTo(page, 'chat:teamStatus', { live: true })
      const room = roomOf(givenRoom)
      const limit = boundedCount(givenLimit, MESSAGES, MOST_MESSAGES)
      try {
        const messages = await store.listMessages(DEFAULT_TENANT, room, limit)
        return { ok: true, backend: 'supabase', messages }
      } catch (error) {
        const messages = readLastRows(localFile, limit, (line) => readMessage(line, room))
        return { ok: true, backend: 'local', fallbackReason: errorMessage(error), messages }
      }
    },

    'chat:teamPost': async (_page, givenRoom, input) => {
      const room = roomOf(givenRoom)
      try {
        const message = await store.postMessage(DEFAULT_TENANT, room, input)
        return { ok: true, backend: 'supabase', message }
      } catch (error) {
        const fallbackReason = errorMessage(error)
        if (error instanceof MessageRefused) {
          return { ok: false, backend: 'supabase', error: fallbackReason }
        }
        try {
          const message = { ...newMessage(input), created_at: new Date().toISOString() }
          appendPrivateLine(localFile, { room, ...message })
          return { ok: true, backend: 'local', fallbackReason, message }
        } catch (failure) {
          const both = `${fallbackReason}; local fallback failed: ${errorMessage(failure)}`
          return { ok: false, backend: 'unavailable', error: both }
        }
      }
    },
  }
}

function roomOf(given: unknown): string {
  return (text(given) || TEAM_ROOM_ID).slice(0, ROOM_MAX_CHARS)
}

/** Nothing for another room's message, nor for half a line. */
function readMessage(line: string, room: string): TeamChatMessage[] {
  try {
    const row = record(JSON.parse(line))
    return row.room === room ? [normalizeTeamChatRow(row)] : []
  } catch {
    return []
  }
}
