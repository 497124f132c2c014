import { CHAT_BACKEND_CHAIN } from '../../shared/conversations/limits.ts'
import type { ChatStatus } from '../../shared/conversations/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { resolveClaudeBin, resolveKnownAgentBin } from '../agents/agent-programs.ts'
import { programVersion } from '../agents/claude-status.ts'
import type { App } from '../application/app.ts'

/** Which programs could answer. The chat works as long as there is one. */
export async function chatStatus(app: Pick<App, 'registerOwnedChild'>): Promise<ChatStatus> {
  try {
    // If `claude` isn't in a usual place, this asks the shells anew, also for the other programs.
    await resolveClaudeBin()
    const paths = await Promise.all(CHAT_BACKEND_CHAIN.map(resolveKnownAgentBin))
    const [claude, codex, kimi] = paths.map((path) => ({
      available: path !== null,
      ...(path && { path }),
    }))
    const version = paths[0] && (await programVersion(app, paths[0]))
    const claudeStatus = { ...claude!, ...(version && { version }) }
    const ready = paths.some(Boolean)
    return {
      ok: true,
      ready,
      ...claudeStatus,
      backends: { claude: claudeStatus, codex: codex!, kimi: kimi! },
      ...(!ready && { error: 'claude-not-found' }),
    }
  } catch (error) {
    return { ok: false, ready: false, available: false, error: errorMessage(error) }
  }
}
