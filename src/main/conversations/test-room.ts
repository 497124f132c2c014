import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import { createStandInAgents } from '../../../stand-ins/stand-in-agents.ts'
import type { Page } from '../../host/api.ts'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import { type ChatEventPush, readChatEvent } from '../../shared/conversations/chat-events.ts'
import type { App } from '../application/app.ts'
import type { Clock } from '../application/clock.ts'
import { createOwnerLifecycleGuard } from '../application/lifetime/owner-lifecycle.ts'
import { createOwnedChildren } from '../application/programs/owned-children.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createWorkspaces } from '../workspaces/index.ts'
import { createConversations } from './index.ts'

interface RoomOptions {
  clock?: Clock
  coreFiles?: Record<string, string>
  refreshWorkspaceTaskFile?: (cwd: string) => Promise<void>
}

/** For tests: the conversations over real programs, and a page that notes what it hears. */
export function createTestRoom({ coreFiles = {}, ...neighbours }: RoomOptions = {}) {
  const base = temporaryFolder()
  const core = join(base, 'core')
  for (const folder of [core, join(base, 'data')]) mkdirSync(folder)
  writeFiles(core, coreFiles)
  const agents = createStandInAgents()
  for (const [name, path] of Object.entries(agents.environment)) vi.stubEnv(name, path)

  const log: Partial<CommandLogRow>[] = []
  const children = createOwnedChildren()
  const owners = createOwnerLifecycleGuard()
  const app = {
    startup: {
      CORE_ROOT: core,
      WORKSPACE_ROOT: base,
      USER_DATA: join(base, 'data'),
      APP_ROOT: join(base, 'app'),
      CREDS_DIR: join(base, 'secrets'),
      APPROVED_ROOTS: [
        { key: 'brackwell', label: 'core', path: core, enabled: true, kind: 'builtin' },
      ],
    },
    owners,
    all: () => [],
    sendToAllWindows() {},
    appendCommandLog: (row: Partial<CommandLogRow>) => log.push(row),
    registerOwnedChild: children.register,
  } as unknown as App
  const workspaces = createWorkspaces(app)
  const conversations = createConversations(app, workspaces, neighbours)
  onTestFinished(async () => {
    conversations.stop()
    await children.drain()
    agents.remove()
    vi.unstubAllEnvs()
  })

  function openPage() {
    const heard: string[] = []
    const page = {
      send: (_channel: string, { event }: ChatEventPush) => note(heard, event),
    } as Page
    return {
      page,
      heard,
      send: (prompt: string, more: object = {}) =>
        conversations.handlers['chat:send'](page, { prompt, ...more }),
      /** Closes, crashes or loads anew. */
      leave() {
        owners.invalidate(page)
        conversations.pageGone(page)
        children.endOwnedBy(page)
      },
      heardLast: (line: string) => expect.poll(() => heard.at(-1)).toBe(line),
    }
  }

  return {
    ...{ core, base, agents, log, children, workspaces, handlers: conversations.handlers },
    quit: conversations.stop,
    openPage,
    /** The command log in short. */
    logged: () =>
      log.map(({ event, backend, resume, reason, exitStatus }) =>
        [event, backend, resume, reason, exitStatus].filter((part) => part !== undefined).join(' '),
      ),
  }
}

/** One line an event; text that streams grows in one. */
function note(heard: string[], event: unknown): void {
  const moment = readChatEvent(event)
  switch (moment?.kind) {
    case 'init':
      heard.push(`init ${moment.model}`)
      break
    case 'delta':
      if (heard.at(-1)?.startsWith('typing: ')) heard.push(heard.pop() + moment.text)
      else heard.push(`typing: ${moment.text}`)
      break
    case 'message':
      heard.push(`said: ${moment.text}`)
      break
    case 'result':
      heard.push(`${moment.isError ? 'failed' : 'done'}: ${moment.text}`)
      break
    case 'exit':
      heard.push(`exit ${moment.signal || moment.code}${moment.stderr && `: ${moment.stderr}`}`)
      break
    case 'limit':
      if (moment.isBlocking) heard.push('out of messages')
      break
    case 'switching':
    case 'error':
      heard.push(`${moment.kind}: ${moment.text}`)
      break
    case 'working':
      heard.push('working')
  }
}
