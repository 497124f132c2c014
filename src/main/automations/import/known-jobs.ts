import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import { namesCronCommand } from './crontab-source.ts'

/** What the definition of a found job would hold. Its id is the one that the job's name gives. */
type Found = Pick<WorkspaceAutomation, 'id' | 'name' | 'schedule' | 'purpose' | 'prompt'>

/**
 * The fields by which a job is known again, the surest first. The last of each must not be empty. The
 * operator edits definitions, and others their source, so not all fields need to agree.
 */
const IDENTIFYING_FIELDS: (keyof Found)[][] = [
  ['name', 'schedule', 'purpose', 'prompt'],
  ['schedule', 'prompt'],
  ['prompt'],
  ['schedule', 'purpose'],
  ['purpose'],
]
/** Weaker fields, no use where a cron command is named: many commands end alike, and lines move. */
const WEAK_IDENTIFYING_FIELDS: (keyof Found)[][] = [['name'], ['id']]

/**
 * Tells which of the jobs a folder has already. Ids don't say: they count lines and rows, and so
 * change hands when one is added. Each definition stands for one job.
 */
export function findKnownJobs(
  jobs: readonly Found[],
  stored: readonly WorkspaceAutomation[],
): Set<Found> {
  const known = new Set<Found>()
  const free = new Set(stored)
  const pair = (signs: (keyof Found)[], definitions: WorkspaceAutomation[]) => {
    const bySigns = new Map<string, WorkspaceAutomation[]>()
    for (const definition of definitions) {
      const key = keyOf(definition, signs)
      bySigns.set(key, [...(bySigns.get(key) ?? []), definition])
    }
    if (bySigns.size === 0) return
    for (const job of jobs) {
      if (known.has(job) || job[signs.at(-1)!] === '') continue
      const definition = bySigns.get(keyOf(job, signs))?.shift()
      if (!definition) continue
      known.add(job)
      free.delete(definition)
    }
  }
  for (const signs of IDENTIFYING_FIELDS) pair(signs, [...free])
  for (const signs of WEAK_IDENTIFYING_FIELDS) {
    const unclear = [...free].filter((definition) => !namesCronCommand(definition))
    pair(signs, unclear)
  }
  return known
}

const ROOT_LENGTH = 50

/** Ids of one name differ by the number behind it, for which a long name is cut. */
function keyOf(job: Found, signs: (keyof Found)[]): string {
  const root = job.id.replace(/(?:-\d+)+$/, '').slice(0, ROOT_LENGTH)
  return JSON.stringify([root, ...signs.map((sign) => job[sign])])
}
