import { compareText } from '../../shared/compare.ts'
import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import { TEAM_ROOM_ID, type TeamChatMessage } from '../../shared/team/chat.ts'
import { boundedCount, errorMessage, record, text } from '../../shared/values.ts'
import type { Handlers } from '../application/handlers.ts'
import { sendTo } from '../application/lifetime/windows.ts'
import { makePrivate } from '../application/storage/files.ts'
import { appendPrivateLine, readLastRows } from '../application/storage/json-lines.ts'
import { databaseFailure } from '../database/failures.ts'
import { isRefusedStatement } from '../database/index.ts'
import { newMessage, normalizeTeamChatRow } from './chat-messages.ts'
import type { TeamChatStore } from './team-chat-db.ts'
import type { UnsentMessages } from './unsent-messages.ts'

const MOST_MESSAGES = 500
const MESSAGES = 100
const ROOM_MAX_CHARS = 40

interface ChatParts {
  store: TeamChatStore
  unsent: UnsentMessages
  /** Keeps what is said while the team has no database. None of it is sent later. */
  localFile: string
  /** Starts to listen with the first call, and answers whether new messages are heard of. */
  hearMessages(): boolean
}

export function chatHandlers({
  store,
  unsent,
  localFile,
  hearMessages,
}: ChatParts): Handlers<'chat:teamList' | 'chat:teamPost' | 'chat:teamForget'> {
  makePrivate(localFile)
  /** The messages last read of each room, shown while the database is out of reach. */
  const lastRead = new Map<string, TeamChatMessage[]>()

  function messagesHere(room: string, limit: number): TeamChatMessage[] {
    const kept = readLastRows(localFile, limit, (line) => readMessage(line, room))
    const read = lastRead.get(room) ?? []
    if (read.length === 0) return kept
    return [...read, ...kept].toSorted((a, b) => compareText(a.created_at, b.created_at))
  }

  return {
    'chat:teamList': async (page, givenRoom, givenLimit) => {
      // A page that has just opened missed the last change of status.
      if (hearMessages()) sendTo(page, 'chat:teamStatus', { live: true })
      const room = roomOf(givenRoom)
      const limit = boundedCount(givenLimit, MESSAGES, MOST_MESSAGES)
      const withUnsent = (messages: TeamChatMessage[]) =>
        [...messages, ...unsent.of(room)].slice(-limit)
      try {
        await unsent.sendAll().catch((error) => {
          // A database that takes nothing for now can still be read.
          if (!isRefusedStatement(error)) throw error
        })
        const messages = await store.listMessages(DEFAULT_TENANT, room, limit)
        lastRead.set(room, messages)
        return { ok: true, backend: 'supabase', messages: withUnsent(messages) }
      } catch (error) {
        const fallbackReason = errorMessage(error)
        const failure = databaseFailure(error)
        const messages = withUnsent(messagesHere(room, limit))
        return { ok: true, backend: 'local', fallbackReason, failure, messages }
      }
    },

    'chat:teamPost': async (_page, givenRoom, input) => {
      const room = roomOf(givenRoom)
      let message: TeamChatMessage
      try {
        message = newMessage(input)
      } catch (error) {
        return { ok: false, backend: 'supabase', error: errorMessage(error) }
      }
      try {
        await unsent.sendAll()
        message = await store.postMessage(DEFAULT_TENANT, room, message)
        return { ok: true, backend: 'supabase', message }
      } catch (error) {
        const fallbackReason = errorMessage(error)
        const failure = databaseFailure(error)
        if (failure === 'refusal') {
          const refusal = `The team’s database refuses this message: ${fallbackReason}`
          return { ok: false, backend: 'supabase', error: refusal }
        }
        try {
          if (failure === 'outage') unsent.add(room, message)
          else appendPrivateLine(localFile, { room, ...message })
          return { ok: true, backend: 'local', fallbackReason, failure, message }
        } catch (localFailure) {
          const both = `${fallbackReason}; local fallback failed: ${errorMessage(localFailure)}`
          return { ok: false, backend: 'unavailable', error: both }
        }
      }
    },

    'chat:teamForget': (_page, id) => {
      unsent.forget(text(id))
      return { ok: true }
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
