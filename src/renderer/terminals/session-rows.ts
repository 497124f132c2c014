import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { TmuxWorkSession } from '../../shared/terminals/persistence.ts'
import type { LiveSessionRow } from '../../shared/terminals/types.ts'

const isBare = ({ cwd, persistent }: LiveSessionRow) => persistent && !cwd

/**
 * Of a session that was taken up again the inventory tells little more than that it runs: tmux knows
 * its folder and name. They stay, so whoever lists again and again keeps what is `known`.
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
