import type { TeamAlert } from '../../../shared/team/types.ts'

type TeamAlertKind =
  'missed' | 'blocked' | 'stale' | 'system' | 'freshness' | 'decisions' | 'boardroom'

/** What can be done about an alert depends on this. */
export function classifyTeamAlert({ id, source }: Pick<TeamAlert, 'id' | 'source'>): TeamAlertKind {
  if (source !== 'tasks') return source
  return (/^task-(missed|blocked|stale)-/.exec(id)?.[1] as TeamAlertKind | undefined) ?? 'stale'
}
