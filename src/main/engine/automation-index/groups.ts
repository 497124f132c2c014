import type { GroupEvidence, RelatedFileLink } from '../../../shared/operations/model.ts'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { isScheduled } from '../../../shared/schedules/next-fire.ts'
import type { ProjectGroup } from '../core/project-registry.ts'

const DAY_MS = 86_400_000

/** The groups that screens offer as filters, in this order, as far as the registry defines them. */
const OFFERED_GROUPS = [
  'video',
  'ads',
  'finance',
  'personal',
  'infra',
  'outreach',
  'content',
  'security',
]

export function offeredGroups(groups: ProjectGroup[]): { id: string; label: string }[] {
  const defined = OFFERED_GROUPS.flatMap((id) => groups.find((group) => group.id === id) ?? [])
  return [
    { id: 'all', label: 'All' },
    { id: 'today', label: 'Today' },
    ...defined.map(({ id, label }) => ({ id, label })),
    { id: 'stale', label: 'Stale' },
  ]
}

/** `text` is lower-case. */
export function classifyGroups(
  groups: ProjectGroup[],
  text: string,
  files: RelatedFileLink[],
): GroupEvidence[] {
  const fileText = files.map((file) => `${file.path}\n${file.label}`.toLowerCase()).join('\n')
  return groups.flatMap((group) => {
    const term = group.terms.find((known) => text.includes(known) || fileText.includes(known))
    if (!term) return []
    return {
      group: group.id,
      confidence: 'manual' as const,
      source: 'agents/registry.json',
      reason: `registry hint matched "${term}"`,
    }
  })
}

/** A job that never stops has no next fire by design. */
export function lacksFireTime(item: ScheduleItem): boolean {
  return !isScheduled(item) && item.kind !== 'manual' && item.kind !== 'always'
}

export function failedExitCode(item: ScheduleItem): number | null {
  return item.lastRun?.rc || null
}

export function freshnessGroups(item: ScheduleItem, now: number): GroupEvidence[] {
  const failed = failedExitCode(item)
  const stale = lacksFireTime(item)
    ? 'schedule did not parse to a next fire'
    : failed !== null && `last run exit ${failed}`
  const ranToday = item.lastRun !== null && now - item.lastRun.tMs < DAY_MS
  const dueToday = item.nextFireMs !== null && item.nextFireMs - now < DAY_MS
  const today = ranToday ? 'ran in the last 24h' : dueToday && 'scheduled in the next 24h'
  const evidence = (group: string, reason: string): GroupEvidence => ({
    group,
    confidence: 'explicit',
    source: 'schedule/run freshness',
    reason,
  })
  return [
    ...(stale ? [evidence('stale', stale)] : []),
    ...(today ? [evidence('today', today)] : []),
  ]
}
