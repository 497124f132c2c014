import { hyphenate, nameKey } from '../../../shared/hyphenate.ts'
import { SPACED_LETTERS } from '../../../shared/spaced-letters.ts'
import type { EngineFrame } from '../core/frame.ts'
import {
  commandFit,
  commandOf,
  commandsIn,
  type JobCommand,
  POSSIBLE,
  startsAlike,
} from './job-commands.ts'
import type { ListedJob } from './schedule.ts'

/** What the run feed calls a job and its command, as slugs and as written. */
interface RunNames {
  label: string
  labelSlug: string
  command: string
  commandSlug: string
}

export interface Owners {
  /** Places in the list of jobs. */
  jobs: number[]
  /** `likely`: it was one of these. `alike`: it may be the run of a job that isn't listed. */
  certainty: 'certain' | 'likely' | 'alike'
}

interface JobName {
  whole: string
  /** Without the namespace that job runners put before a label, as in "ops.jobs.daily-brief". */
  short: string
  namespace: string
}

interface Job {
  place: number
  /** Lines of one name and owner are one job with several times. */
  identity: string
  name: JobName
  /** Empty in the written registry. */
  id: string
  commands: JobCommand[]
  purpose: string
}

/** Job runners still label some jobs by what their agent was called before. */
const AGENT_PREFIX = /^(?:bravik|tosk|vexel|dulan|corvy|pask|ebbo|tibbet)-/

/**
 * Tells whose run one is: that of the job its label names, else of the job whose command fits its own
 * best. Where several are left, or names are merely alike, it may be that of any of them.
 */
export function createOwnerFinder(
  { site }: EngineFrame,
  items: readonly ListedJob[],
): (run: RunNames, mayResemble: (job: number) => boolean) => Owners {
  const prefixes = site.launchdLabelPrefixes.filter((prefix) => typeof prefix === 'string')
  const jobs = items.map((item, place): Job => {
    const name = readName(item.name, prefixes)
    return {
      place,
      identity: `${item.name}\n${item.agent}`,
      name: { ...name, short: name.short.replace(AGENT_PREFIX, '') },
      id: readName(item.id ?? '', prefixes).whole,
      commands: commandsIn(item.writtenPurpose ?? item.purpose),
      purpose: nameKey(item.purpose),
    }
  })
  const byName = groupJobs(jobs, ({ name, id }) => [name.whole, id])
  const byShortName = groupJobs(jobs, ({ name }) => [name.short, plainLatin(name.short)])
  const byScript = groupJobs(jobs, ({ commands }) => commands.map(({ name }) => name))

  function findNamed({ names, command }: Clues): Owners | null {
    const whole = find(names, (name) => byName.get(name.whole))
    const key = whole.length > 0 ? 'whole' : 'short'
    const short = () => find(names, (name) => byShortName.get(name.short))
    const named = whole.length > 0 ? whole : short().filter((job) => !isElsewhere(job, names))
    if (named.length === 0) return null
    // A label may tell the script alone, which several jobs share.
    const isStarted = ({ commands }: Job) =>
      command !== undefined && commands.some((own) => startsAlike(own, command))
    const isOthers =
      names.some((name) => name[key] === command?.name) &&
      !named.some(isStarted) &&
      byScript.get(command?.name ?? '')?.some(isStarted)
    return isOthers ? null : ownersOf(findClosest(named, command).jobs, true)
  }

  function findStarted({ names, command, slugs }: Clues): Owners | null {
    const candidates = find(slugs, (slug) => [
      ...(byScript.get(slug) ?? []),
      ...(byShortName.get(slug) ?? []),
    ]).filter((job) => !isOther(job, names, command))
    if (candidates.length === 0) return null
    const { fit, jobs } = findClosest(candidates, command)
    if (fit === 0 || fit >= POSSIBLE) return ownersOf(jobs, true)
    // What tells several jobs of one script apart tells this run from all of them.
    return ownersOf(isOneJob(jobs) ? jobs : [], false)
  }

  function findAlike({ names, command, slugs }: Clues, mayResemble: (job: number) => boolean) {
    return jobs.filter((job) => {
      if (!mayResemble(job.place) || isElsewhere(job, names) || isOther(job, names, command))
        return false
      const own = [job.name.short, ...job.commands.map(({ name }) => name)]
      return slugs.some(
        (slug) =>
          holdsWords(job.purpose, slug) ||
          own.some((name) => holdsName(name, slug) || holdsName(slug, name)),
      )
    })
  }

  return (run, mayResemble) => {
    const clues = readClues(run, prefixes)
    return (
      findNamed(clues) ??
      findStarted(clues) ?? {
        jobs: findAlike(clues, mayResemble).map(({ place }) => place),
        certainty: 'alike',
      }
    )
  }
}

/** What a run tells of its job. */
interface Clues {
  names: JobName[]
  command: JobCommand | undefined
  /** What scripts and jobs may be called by it. */
  slugs: string[]
}

function readClues(run: RunNames, prefixes: string[]): Clues {
  const names = namesOf(run, prefixes)
  // Some scripts log their runs under the name of their file.
  const command = commandOf(run.command) ?? commandsIn(run.label)[0]
  const slugs = [...names.map(({ short }) => short), nameKey(run.commandSlug), command?.name ?? '']
  return { names, command, slugs: distinct(slugs) }
}

function fitOf({ commands }: Job, command: JobCommand | undefined): number {
  return command ? Math.max(0, ...commands.map((own) => commandFit(own, command))) : 0
}

function findClosest(jobs: Job[], command: JobCommand | undefined): { fit: number; jobs: Job[] } {
  const fit = Math.max(...jobs.map((job) => fitOf(job, command)))
  return { fit, jobs: jobs.filter((job) => fitOf(job, command) === fit) }
}

/** Its command starts the same script for another purpose, or it is the same job elsewhere. */
function isOther(job: Job, names: JobName[], command: JobCommand | undefined): boolean {
  return (
    (job.commands.some(({ name }) => name === command?.name) && fitOf(job, command) === 0) ||
    (isElsewhere(job, names) && names.some(({ short }) => short === job.name.short))
  )
}

/** Each has a namespace of its own. */
function isElsewhere(job: Job, names: JobName[]): boolean {
  const own = job.name.namespace
  return names.some(({ namespace }) => own !== '' && namespace !== '' && namespace !== own)
}

function ownersOf(found: Job[], isSure: boolean): Owners {
  return {
    jobs: found.map(({ place }) => place),
    certainty: isSure && isOneJob(found) ? 'certain' : 'likely',
  }
}

function isOneJob(found: Job[]): boolean {
  return new Set(found.map(({ identity }) => identity)).size === 1
}

function groupJobs(jobs: Job[], keysOf: (job: Job) => string[]): Map<string, Job[]> {
  const groups = new Map<string, Job[]>()
  for (const job of jobs) {
    for (const key of distinct(keysOf(job))) groups.set(key, [...(groups.get(key) ?? []), job])
  }
  return groups
}

/** Each once. */
function find<Key>(keys: Key[], jobsOf: (key: Key) => Job[] | undefined): Job[] {
  return [...new Set(keys.flatMap((key) => jobsOf(key) ?? []))]
}

function readName(name: string, prefixes: string[]): JobName {
  const lower = name.toLowerCase()
  const prefix = prefixes.find((start) => start && lower.startsWith(start.toLowerCase())) ?? ''
  const label = lower.slice(prefix.length)
  const namespace = /^(?:[a-z][a-z0-9-]*\.){2}(?=[\p{L}\p{N}])/u.exec(label)?.[0] ?? ''
  const whole = nameKey(label)
  const short = namespace ? nameKey(label.slice(namespace.length)) : whole
  return { whole, short, namespace }
}

/** The slug of a label may lack just what tells it from others: its namespace, or foreign letters. */
function namesOf({ label, labelSlug }: RunNames, prefixes: string[]): JobName[] {
  const name = readName(label, prefixes)
  const isWhole = name.namespace === '' && !/[^\p{ASCII}]/u.test(label)
  const names = isWhole ? [name, readName(labelSlug, prefixes)] : [name]
  return names.filter(({ whole }) => whole !== '')
}

/** As programs write it that know no accents; empty where they would leave out whole words. */
function plainLatin(name: string): string {
  return /[^\p{ASCII}\p{Script=Latin}]/u.test(name) ? '' : hyphenate(name)
}

const SPACED = new RegExp(`[${SPACED_LETTERS}]`, 'u')

/** "Pruning" isn't about a run. Not every script parts its words, though. */
function holdsWords(text: string, words: string): boolean {
  if (words === '' || !text.includes(words)) return false
  return !SPACED.test(words) || `-${text}-`.includes(`-${words}-`)
}

/** The job "Invoices" may run as "invoice". */
function holdsName(text: string, name: string): boolean {
  return name !== '' && (holdsWords(text, name) || holdsWords(text, `${name}s`))
}

/** Without empty names, which say nothing. */
function distinct(names: string[]): string[] {
  return [...new Set(names)].filter((name) => name !== '')
}
