import { scriptNames, withoutAgentPrefix } from '../../../shared/automations/job-names.ts'
import { hyphenate } from '../../../shared/hyphenate.ts'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import type { EngineFrame } from '../core/frame.ts'

/** What the run feed calls a job and its command, each as a slug and as written. */
export interface RunNames {
  labels: string[]
  commands: string[]
}

export interface Owners {
  /** Places in the list of jobs. */
  jobs: number[]
  isGuess: boolean
}

/**
 * Tells whose run one is. Feed and registry name a job differently, so a script or a resemblance
 * has to do at times; but a run that names one job is no other's.
 */
export function createOwnerFinder(
  { site }: EngineFrame,
  items: readonly ScheduleItem[],
): (run: RunNames, mayResemble: (job: number) => boolean) => Owners {
  const prefixes = site.launchdLabelPrefixes.filter((prefix) => typeof prefix === 'string')
  const slug = (name: string) => jobSlug(name, prefixes)
  const jobs = items.map((item) => {
    const name = slug(item.name)
    const others = [withoutAgentPrefix(name), ...scriptNames(item.purpose).map(slug)]
    return { name, all: distinct([name, ...others]), purpose: slug(item.purpose) }
  })
  const byName = groupByName(jobs.map(({ name }) => [name]))
  const byAnyName = groupByName(jobs.map(({ all }) => all))
  const jobsOf = (known: ReadonlyMap<string, number[]>, names: string[]) => [
    ...new Set(names.flatMap((name) => known.get(name) ?? [])),
  ]

  return ({ labels, commands }, mayResemble) => {
    const labelSlugs = distinct(labels.map(slug))
    const named = jobsOf(byName, labelSlugs)
    if (named.length > 0) return { jobs: named, isGuess: false }
    const slugs = distinct([...labelSlugs, ...commands.map(slug)])
    const found = jobsOf(byAnyName, slugs)
    if (found.length > 0) return { jobs: found, isGuess: false }
    const alike = [...jobs.keys()].filter((job) => {
      if (!mayResemble(job)) return false
      const { all, purpose } = jobs[job]!
      return slugs.some(
        (other) =>
          purpose.includes(other) || all.some((own) => own.includes(other) || other.includes(own)),
      )
    })
    return { jobs: alike, isGuess: true }
  }
}

function groupByName(namesOfJobs: string[][]): Map<string, number[]> {
  const groups = new Map<string, number[]>()
  for (const [job, names] of namesOfJobs.entries()) {
    for (const name of names) groups.set(name, [...(groups.get(name) ?? []), job])
  }
  return groups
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
