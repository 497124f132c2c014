import { scriptNames, withoutAgentPrefix } from '../../../shared/automations/job-names.ts'
import { hyphenate } from '../../../shared/hyphenate.ts'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import type { EngineFrame } from '../core/frame.ts'

export interface Run {
  row: Record<string, unknown>
  tMs: number
  /** What the feed calls the job, twice, and its command, twice. */
  names: string[]
  /** The same for all runs with these names. */
  key: string
}

interface Owners {
  items: ScheduleItem[]
  isGuess: boolean
}

/**
 * Tells whose runs they are, by their keys. Feed and registry name a job differently, so a script
 * or a resemblance has to do at times; but a run that names one job is no other's.
 */
export function findRunOwners(
  { site }: EngineFrame,
  items: readonly ScheduleItem[],
  runs: readonly Run[],
): Map<string, Owners> {
  const prefixes = site.launchdLabelPrefixes.filter((prefix) => typeof prefix === 'string')
  const slug = (name: string) => jobSlug(name, prefixes)
  const jobs = items.map((item) => {
    const name = slug(item.name)
    const others = [withoutAgentPrefix(name), ...scriptNames(item.purpose).map(slug)]
    return { item, name, all: distinct([name, ...others]), purpose: slug(item.purpose) }
  })
  const byName = new Map<string, ScheduleItem[]>()
  const byAnyName = new Map<string, ScheduleItem[]>()
  for (const { item, name, all } of jobs) {
    byName.set(name, [...(byName.get(name) ?? []), item])
    for (const own of all) byAnyName.set(own, [...(byAnyName.get(own) ?? []), item])
  }

  const owners = new Map<string, Owners>()
  const certain = new Set<ScheduleItem>()
  const unclaimed: { key: string; slugs: string[] }[] = []
  for (const { key, names } of runs) {
    const slugs = names.map(slug)
    const itemsOf = (known: ReadonlyMap<string, ScheduleItem[]>, names: string[]) => [
      ...new Set(distinct(names).flatMap((name) => known.get(name) ?? [])),
    ]
    const named = itemsOf(byName, slugs.slice(0, 2))
    const found = named.length > 0 ? named : itemsOf(byAnyName, slugs)
    if (found.length === 0) unclaimed.push({ key, slugs: distinct(slugs) })
    else owners.set(key, { items: found, isGuess: false })
    for (const item of found) certain.add(item)
  }

  const unknown = jobs.filter(({ item }) => !certain.has(item))
  for (const { key, slugs } of unclaimed) {
    const alike = unknown.filter(({ all, purpose }) =>
      slugs.some(
        (other) =>
          purpose.includes(other) || all.some((own) => own.includes(other) || other.includes(own)),
      ),
    )
    owners.set(key, { items: alike.map(({ item }) => item), isGuess: true })
  }
  return owners
}

/** Without the namespace that job runners put before a label, as in "ops.jobs.daily-brief". */
function jobSlug(name: string, prefixes: string[]): string {
  const lower = name.toLowerCase()
  const prefix = prefixes.find((start) => start && lower.startsWith(start.toLowerCase())) ?? ''
  const label = lower.slice(prefix.length)
  return hyphenate(label.replace(/^(?:[a-z][a-z0-9-]*\.){2}(?=[a-z0-9])/, ''))
}

/** Without empty names, which say nothing. */
function distinct(names: string[]): string[] {
  return [...new Set(names)].filter((name) => name !== '')
}
