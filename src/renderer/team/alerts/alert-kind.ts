import type { TeamAlert } from '../../../shared/team/types.ts'

type TeamAlertKind =
  'missed' | 'blocked' | 'stale' | 'system' | 'freshness' | 'decisions' | 'boardroom'

/** The kind of an alert, on which it depends what can be done about it. */
export function classifyTeamAlert({ id, source }: Pick<TeamAlert, 'id' | 'source'>): TeamAlertKind {
  if (source !== 'tasks') return source
  return (/^task-(missed|blocked|stale)-/.exec(id)?.[1] as TeamAlertKind | undefined) ?? 'stale'
}
