import type { NotificationItem } from '../../shared/notifications/types.ts'
import { text } from '../../shared/values.ts'
import type { Completion } from './messages.ts'

interface WorkSession {
  sessionId: string
  agentId: string
  /** The workspace whose notifications it reports to; null accepts those of any. */
  workspaceId: string | null
  /** ISO 8601. */
  launchTs: string
}

/** Longer reports are cut: they should be summaries, and nobody reads more in a chat. */
const TEXT_LENGTH = 20_000

/** What a work session reported since it began, the oldest first. */
export function findCompletions(
  items: readonly NotificationItem[],
  { sessionId, agentId, workspaceId, launchTs }: WorkSession,
): (Completion & { ts: string })[] {
  const start = `${launchTs.slice(0, 'yyyy-mm-ddThh:mm:ss'.length)}Z`
  return items
    .filter(
      (item) =>
        item.type === 'work.completed' &&
        text(item.agent).toLowerCase() === agentId &&
        item.runId === sessionId &&
        item.sessionId === sessionId &&
        (!workspaceId || item.workspaceId === workspaceId) &&
        compareTimes(text(item.ts), start) >= 0,
    )
    .map((item) => {
      const [ts, title, body] = [text(item.ts), text(item.title), text(item.body)]
      return {
        kind: 'completion' as const,
        // Made of the report itself, which is read again and again, also after a reload.
        id: [ts, title, body].join('|').slice(0, 500),
        ts,
        title: title || 'Build complete',
        text: body.slice(0, TEXT_LENGTH),
        files: [...new Set(item.files)].filter(Boolean),
        suggestConsult: item.suggestConsult === true,
      }
    })
    .sort((a, b) => compareTimes(a.ts, b.ts))
}

/** Compares times as agents write them: in any time zone, and most to the second. */
function compareTimes(a: string, b: string): number {
  const difference = Date.parse(a) - Date.parse(b)
  if (!Number.isNaN(difference)) return difference
  return a < b ? -1 : Number(a > b)
}
