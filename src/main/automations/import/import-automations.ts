import { basename, join } from 'node:path'
import { freeId, slugifyAutomationId } from '../../../shared/automations/ids.ts'
import {
  type AutomationImportResult,
  IMPORT_SOURCES,
  type ImportSource,
  MAX_AUTOMATION_NAME_LENGTH,
  MAX_AUTOMATION_PROMPT_LENGTH,
  MAX_AUTOMATION_PURPOSE_LENGTH,
  MAX_AUTOMATION_SCHEDULE_LENGTH,
} from '../../../shared/automations/types.ts'
import { cutText } from '../../../shared/cut-text.ts'
import { errorMessage } from '../../../shared/values.ts'
import { readText } from '../../application/storage/files.ts'
import { redact } from '../../application/storage/redact.ts'
import { isInsideReal } from '../../workspaces/path-boundary.ts'
import { addAutomation, definitionNames, listAutomations } from '../local-automations.ts'
import type { Candidate, SourceFile } from './candidate.ts'
import { crontabCandidates } from './crontab-source.ts'
import { findKnownJobs } from './known-jobs.ts'
import { packageCandidates } from './package-source.ts'
import { plistCandidate } from './plist-source.ts'
import { registryCandidates } from './registry-source.ts'
import { walkFiles } from './walk-files.ts'
import { workflowCandidates } from './workflow-source.ts'

/** Definitions of one import: nobody reviews more at once, and a crontab may hold any number. */
const MOST_WRITTEN = 1000

const isPlist = (name: string) => name.endsWith('.plist')
const isCrontab = (name: string) => /^crontab$|\.cron$|\.crontab$/i.test(name)
const isWorkflow = (name: string) => /\.ya?ml$/.test(name)

/**
 * Saves the recurring jobs that a folder declares as disabled definitions. What the folder has
 * already stays as it is, readable or not, so a second import adds only what is new.
 */
export async function importAutomations(
  workspaceRoot: string,
  automationsDir: string,
): Promise<AutomationImportResult> {
  const stored = await listAutomations(automationsDir)
  const storedIds = stored.map(({ id }) => id)
  const taken = new Set([...definitionNames(automationsDir), ...storedIds])
  const unreadable = new Set([...taken].filter((name) => !storedIds.includes(name)))
  const jobs = [...findCandidates(workspaceRoot)].map((candidate) => ({
    source: candidate.source,
    ...definitionOf(candidate),
  }))
  const known = findKnownJobs(jobs, stored)
  const bySource = Object.fromEntries(IMPORT_SOURCES.map((source) => [source, 0])) as Record<
    ImportSource,
    number
  >
  const written: string[] = []
  let [skipped, left] = [0, 0]
  let failure: unknown

  for (const job of jobs) {
    if (known.has(job) || unreadable.has(job.id)) {
      skipped += 1
      continue
    }
    if (written.length >= MOST_WRITTEN) {
      left += 1
      continue
    }
    const id = freeId(job.id, taken)
    taken.add(id)
    try {
      addAutomation(automationsDir, { ...job, id })
      written.push(id)
      bySource[job.source] += 1
    } catch (error) {
      failure = error
    }
  }
  const imported = written.length
  const counts = { imported, total: imported + skipped, skipped, left, bySource, written }
  // Jobs were found, but none could be saved: "Nothing new" would be wrong.
  if (failure && imported === 0) return { ok: false, error: errorMessage(failure), ...counts }
  return { ok: true, ...counts }
}

function* findCandidates(root: string): Generator<Candidate> {
  const registries = [join(root, 'orrelin-mind', 'AUTOMATIONS.md'), join(root, 'AUTOMATIONS.md')]
  yield* registryCandidates(readFiles(root, registries))

  const files = walkFiles(root, root, (name) => isPlist(name) || isCrontab(name))
  for (const file of readFiles(
    root,
    files.filter((path) => isPlist(basename(path))),
  )) {
    const candidate = plistCandidate(file)
    if (candidate) yield candidate
  }
  const workflows = walkFiles(join(root, '.github', 'workflows'), root, isWorkflow)
  for (const file of readFiles(root, workflows)) yield* workflowCandidates(file)
  for (const file of readFiles(
    root,
    files.filter((path) => isCrontab(basename(path))),
  )) {
    yield* crontabCandidates(file)
  }
  for (const { text } of readFiles(root, [join(root, 'package.json')])) {
    yield* packageCandidates(text)
  }
}

/** Passes over what is empty, unreadable or a link out of the folder. */
function* readFiles(root: string, paths: readonly string[]): Generator<SourceFile> {
  for (const path of paths) {
    const text = isInsideReal(path, root) ? readText(path) : null
    if (text) yield { path, name: basename(path), text }
  }
}

function definitionOf(candidate: Candidate) {
  const id = slugifyAutomationId(redact(candidate.idBase)) || 'automation'
  return {
    id,
    name: cutText(candidate.name, MAX_AUTOMATION_NAME_LENGTH).trim() || id,
    enabled: false,
    agent: candidate.agent,
    schedule: cutText(candidate.schedule, MAX_AUTOMATION_SCHEDULE_LENGTH),
    prompt: cutText(candidate.prompt, MAX_AUTOMATION_PROMPT_LENGTH),
    purpose: cutText(candidate.purpose, MAX_AUTOMATION_PURPOSE_LENGTH),
  }
}
