import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { TmuxWorkSession } from '../../shared/terminals/persistence.ts'
import type { LiveSessionRow } from '../../shared/terminals/types.ts'

const isBare = ({ cwd, persistent }: LiveSessionRow) => persistent && !cwd

/**
 * Adds folder and name to sessions that were taken up again after a restart: the list of live sessions
 * lacks them, but tmux has them. They stay the same: whoever lists often passes what is `known`.
 */
export async function describeSessions(
  bridge: Pick<KelvoOS, 'listTmuxWorkSessions'>,
  rows: LiveSessionRow[],
  known = new Map<string, TmuxWorkSession>(),
): Promise<LiveSessionRow[]> {
  if (rows.some((row) => isBare(row) && !known.has(row.id))) {
    const { sessions } = await bridge.listTmuxWorkSessions()
    for (const session of sessions) known.set(session.sessionId, session)
  }
  return rows.map((row) => {
    const session = isBare(row) && known.get(row.id)
    return session ? { ...row, cwd: session.cwd ?? '', title: session.label ?? '' } : row
  })
}
