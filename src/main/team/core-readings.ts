import type { BoardroomFeedRow } from '../../shared/boardroom/types.ts'
import { cutText } from '../../shared/cut-text.ts'
import { errorMessage } from '../../shared/values.ts'
import { readRegistry, registeredAgents } from '../agents/registry.ts'
import { requireCore } from '../application/core/resolve-core.ts'
import { countDebates, readFeed } from '../engine/boardroom.ts'
import { computeEnginePayload } from '../operations/engine-payload.ts'
import { listSessionMetas } from '../terminals/transcript-files.ts'
import { transcriptFolder } from '../terminals/transcripts.ts'
import type { TeamFiles, TeamSignals } from './team-sources.ts'

/** `readTeamFiles` and `readTeamSignals` read many files without a pause, in the engine's process. */

const RECENT = 5
/** Agents post whole reports now and then; the boardroom shows them in full. */
const POST_MAX_CHARS = 20_000

export function readTeamFiles(coreRoot: string): TeamFiles {
  return {
    agents: attempt(() => ({ rows: registeredAgents(readRegistry(coreRoot)) }), { rows: [] }),
    boardroom: attempt(
      () => {
        requireCore(coreRoot)
        const posts = readFeed(coreRoot)
        return {
          postCount: posts.length,
          debateCount: countDebates(coreRoot),
          posts: posts.slice(0, RECENT).map(shortPost),
        }
      },
      { postCount: 0, debateCount: 0, posts: [] },
    ),
    sessions: listSessionMetas(transcriptFolder(coreRoot), {}).slice(0, RECENT),
  }
}

function attempt<Read extends object>(read: () => Read, nothing: Read) {
  try {
    return { ...read(), error: null }
  } catch (error) {
    return { ...nothing, error: errorMessage(error) }
  }
}

function shortPost({ ts, agent, title, body, messageId }: BoardroomFeedRow): BoardroomFeedRow {
  return { ts, agent, title, body: body && cutText(body, POST_MAX_CHARS), messageId }
}

export async function readTeamSignals(
  engineFolder: string,
  coreRoot: string,
): Promise<TeamSignals> {
  const { kelvo, ops } = await computeEnginePayload(engineFolder, coreRoot)
  return {
    issues: ops.issues,
    stale: kelvo.freshness.filter(({ stale }) => stale),
    decisions: kelvo.decisions,
  }
}
