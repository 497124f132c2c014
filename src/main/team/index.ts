import { join } from 'node:path'
import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import { TEAM_ROOM_ID } from '../../shared/team/chat.ts'
import type { App } from '../application/app.ts'
import { systemClock } from '../application/clock.ts'
import type { Database } from '../database/index.ts'
import type { Tasks } from '../tasks/index.ts'
import { chatHandlers } from './chat-handlers.ts'
import { type CoreReaders, createStateGatherer } from './gather-state.ts'
import { startMessageListener } from './message-listener.ts'
import { createTeamChatStore } from './team-chat-db.ts'
import { keepUnsentMessages } from './unsent-messages.ts'

interface Neighbours extends CoreReaders {
  database: Pick<Database, 'query' | 'listen'>
  tasks: Pick<Tasks, 'stores'>
}

/** Who works on what, and the room in which the people among them talk. */
export function createTeam(
  { startup, sendToAllWindows }: Pick<App, 'startup' | 'sendToAllWindows'>,
  { database, tasks, ...core }: Neighbours,
) {
  const store = createTeamChatStore(database, tasks.stores.shared)
  const unsent = keepUnsentMessages(
    join(startup.USER_DATA, 'team-chat-unsent.jsonl'),
    (room, message) => store.postMessage(DEFAULT_TENANT, room, message),
    systemClock,
  )
  let listener: { stop(): void } | undefined
  let isLive = false

  function hearMessages(): boolean {
    listener ??= startMessageListener({
      database,
      clock: systemClock,
      onMessage: (room) => sendToAllWindows('chat:teamEvent', { room: room || TEAM_ROOM_ID }),
      onStatus(live) {
        isLive = live
        sendToAllWindows('chat:teamStatus', { live })
      },
    })
    return isLive
  }

  /** Stops listening for good. Without notices, pages ask for new messages by themselves. */
  function stop(): void {
    listener?.stop()
    isLive = false
  }

  return {
    handlers: {
      'kelvo:getTeamState': createStateGatherer(tasks.stores, core),
      ...chatHandlers({
        store,
        unsent,
        localFile: join(startup.USER_DATA, 'team-chat.jsonl'),
        hearMessages,
      }),
    },
    lastWindowClosed: stop,
    stop,
  }
}
