import { rmSync } from 'node:fs'
import type { TeamChatMessage } from '../../shared/team/chat.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import type { Clock } from '../application/clock.ts'
import { makePrivate, PRIVATE_MODE, writeFileAtomically } from '../application/storage/files.ts'
import { appendPrivateLine, readLastLines } from '../application/storage/json-lines.ts'
import { databaseFailure } from '../database/failures.ts'
import { normalizeTeamChatRow } from './chat-messages.ts'

const RETRY_MS = 15_000

export type UnsentMessages = ReturnType<typeof keepUnsentMessages>

/**
 * What was said while the team's database was out of reach, until that has it. Nobody knows whether a
 * broken connection has delivered a message, so `send` must deliver one of the same id only once.
 * They go out whether or not anybody looks at the room.
 */
export function keepUnsentMessages(
  file: string,
  send: (room: string, message: TeamChatMessage) => Promise<unknown>,
  clock: Clock,
) {
  makePrivate(file)
  let sending: Promise<void> | undefined
  /** Why the database refused messages, by their ids. They are sent again: its rules may change. */
  const refusals = new Map<string, string>()

  const lines = () => readLastLines(file, Number.POSITIVE_INFINITY)

  function forget(id: string): void {
    refusals.delete(id)
    const rest = lines().filter((line) => readUnsent(line)[0]?.id !== id)
    if (rest.length) writeFileAtomically(file, `${rest.join('\n')}\n`, PRIVATE_MODE)
    else rmSync(file, { force: true })
  }

  let cancelRetry: (() => void) | undefined
  function retryLater(): void {
    cancelRetry?.()
    cancelRetry = clock.after(RETRY_MS, () => void sendAll().catch(() => {}))
  }

  async function sendEach(): Promise<void> {
    for (const { room, ...message } of lines().flatMap(readUnsent)) {
      try {
        await send(room, message)
      } catch (error) {
        if (databaseFailure(error) === 'refusal') {
          // A refused message doesn't hold up the others.
          refusals.set(message.id, errorMessage(error))
          continue
        }
        retryLater()
        throw error
      }
      forget(message.id)
    }
  }

  /** The oldest first. Fails while the database is out of reach. */
  function sendAll(): Promise<void> {
    sending ??= sendEach().finally(() => {
      sending = undefined
    })
    return sending
  }

  if (lines().length) retryLater()
  return {
    sendAll,
    forget,
    add(room: string, message: TeamChatMessage): void {
      appendPrivateLine(file, { room, ...message })
      retryLater()
    },
    of: (room: string): TeamChatMessage[] =>
      lines()
        .flatMap(readUnsent)
        .filter((message) => message.room === room)
        .map(({ room: _room, ...message }) => {
          const refusal = refusals.get(message.id)
          return { ...message, pendingSync: true, ...(refusal && { refusal }) }
        }),
  }
}

/** Nothing for half a line. */
function readUnsent(line: string): (TeamChatMessage & { room: string })[] {
  try {
    const row = record(JSON.parse(line))
    return row.id ? [{ room: text(row.room), ...normalizeTeamChatRow(row) }] : []
  } catch {
    return []
  }
}
