import { join } from 'node:path'
import type { boardroomChannels } from '../../shared/channels/boardroom.ts'
import { record, text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { engineModule } from '../application/core/engine-modules.ts'
import { requireCoreUnlessThere } from '../application/core/resolve-core.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { boardroomChatLaunch, boardroomDebateLaunch } from './launches.ts'

export function boardroomHandlers({
  startup,
}: Pick<App, 'startup'>): HandlersOf<typeof boardroomChannels> {
  const { CORE_ROOT, ENGINE_DIR, USER_DATA } = startup
  return {
    'kelvo:getBoardroom': () =>
      envelope(
        async () => {
          const { buildBoardroom } = await engineModule<typeof import('../engine/boardroom.ts')>(
            ENGINE_DIR,
            'boardroom',
          )
          const boardroom = buildBoardroom(CORE_ROOT)
          requireCoreUnlessThere(boardroom.feedMeta.file, CORE_ROOT)
          return { ok: true as const, ...boardroom }
        },
        { debates: [], feed: [], counts: { debates: 0, feed: 0 } },
      ),
    'kelvo:boardroomChat': (_page, debateFile, inquiry) =>
      envelope(() => ({
        ok: true as const,
        ...boardroomChatLaunch({
          coreRoot: CORE_ROOT,
          promptFolder: join(USER_DATA, 'claude-prompts'),
          debateFile: text(debateFile),
          inquiry: text(inquiry),
          now: Date.now(),
        }),
      })),
    'kelvo:startBoardroomDebate': (_page, issue, options) =>
      envelope(() => ({
        ok: true as const,
        ...boardroomDebateLaunch(CORE_ROOT, text(issue), record(options).queueDiscord === true),
      })),
  }
}
