import type { SessionTail, SessionTailsReport } from '../../shared/grid/types.ts'
import type { Sessions } from './sessions.ts'
import type { Transcripts } from './transcripts.ts'

/** Reads memory only, for all sessions at once: the grid asks every second. */
export function sessionTails(
  { sessions, delivery }: Pick<Sessions, 'sessions' | 'delivery'>,
  { captures }: Pick<Transcripts, 'captures'>,
): SessionTailsReport {
  const tails = [...sessions.keys()].map((id): [string, SessionTail] => [
    id,
    {
      tail: captures.get(id)?.tail ?? '',
      lastDataAt: delivery.sessionActivity.get(id) ?? null,
      live: true,
    },
  ])
  return { generatedAt: Date.now(), tails: Object.fromEntries(tails) }
}
