import { existsSync } from 'node:fs'
import { basename, relative } from 'node:path'
import { compareText } from '../../../shared/compare.ts'
import type {
  AutomationIndexRecord,
  EvidenceItem,
  IndexSkill,
  RelatedFileLink,
} from '../../../shared/operations/model.ts'
import type { Confidence, LogFileEntry, ScheduleItem } from '../../../shared/operations/types.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import { safeStat } from '../../application/storage/files.ts'
import { isInside } from '../../workspaces/path-boundary.ts'
import type { EngineFrame } from '../core/frame.ts'
import type { ProjectGroup } from '../core/project-registry.ts'
import { logSlug, slugOf, slugsOverlap } from '../core/slugs.ts'
import { type ArtifactRecord, matchArtifacts } from './artifacts.ts'
import { classifyFacets } from './facets.ts'
import { classifyGroups, freshnessGroups } from './groups.ts'
import { type JobFile, jobRunsAutomation } from './job-files.ts'
import {
  extractPathRefs,
  kindOfPath,
  namesScript,
  previewCommand,
  resolveReference,
} from './references.ts'
import { matchSkills } from './skills.ts'

/** What each automation is matched against: read once for all of them. */
export interface IndexSources {
  frame: EngineFrame
  now: number
  registryFile: string
  /** Purposes with their Markdown, whose backticks mark commands, by the plain text. */
  writtenPurposes: ReadonlyMap<string, string>
  groups: ProjectGroup[]
  jobFiles: JobFile[]
  artifacts: ArtifactRecord[]
  skills: IndexSkill[]
  logs: { entry: LogFileEntry; slug: string }[]
}

/** The files an automation touches and the evidence for each. */
interface Findings {
  files: RelatedFileLink[]
  evidence: EvidenceItem[]
}

const LOGS_KEPT = 6
const PURPOSE_SOURCE = 'AUTOMATIONS.md Purpose'

export function describeAutomation(
  sources: IndexSources,
  item: ScheduleItem,
  id: string | undefined,
): AutomationIndexRecord {
  const { name, agent, schedule, purpose } = item
  const text = [name, agent, schedule, purpose].join(' ').toLowerCase()
  const writtenPurpose = sources.writtenPurposes.get(purpose) ?? purpose
  const runPreview = previewCommand(sources.frame, writtenPurpose)
  const findings = [
    ownRow(sources, item),
    runPreview ? commandPreview(runPreview) : { files: [], evidence: [] },
    purposeFiles(sources, purpose),
    ...sources.jobFiles
      .filter((job) => jobRunsAutomation(job, item))
      .map((job) => jobFile(sources, job)),
    skillFiles(sources, text),
    { files: [...logFiles(sources, text), ...artifactFiles(sources, text)], evidence: [] },
  ]
  const files = findings.flatMap((finding) => finding.files)
  const registryGroups = classifyGroups(sources.groups, text, files)
  const groupEvidence = [...registryGroups, ...freshnessGroups(item, sources.now)]
  const evidence = [
    ...findings.flatMap((finding) => finding.evidence),
    ...registryGroups.map(
      ({ group, source, confidence, reason }): EvidenceItem => ({
        kind: 'group',
        label: group,
        source,
        confidence,
        detail: reason,
      }),
    ),
  ]
  const relatedFiles = distinct(files, (file) => [file.kind, file.path, file.source]).sort(byWeight)
  return {
    id: id || `automation:${slugOf(name)}`,
    automationName: name,
    label: name,
    agent,
    schedule,
    runPreview,
    namesScript: namesScript(writtenPurpose),
    facets: classifyFacets(
      item,
      runPreview,
      new Set(files.map((file) => file.kind)),
      sources.frame.site,
    ),
    groups: [...new Set([...groupEvidence.map(({ group }) => group), 'all'])],
    groupEvidence: distinct(groupEvidence, (found) => [found.group, found.source, found.reason]),
    relatedFiles,
    evidence: distinct(evidence, (found) => [found.kind, found.label, found.source, found.path]),
    searchText: [text, ...relatedFiles.flatMap((file) => [file.label, file.path])]
      .join(' ')
      .toLowerCase(),
  }
}

function ownRow({ registryFile }: IndexSources, item: ScheduleItem): Findings {
  const source = 'AUTOMATIONS.md'
  const confidence = 'explicit'
  const detail = `Schedule: ${item.schedule || 'n/a'}; Agent: ${item.agent || 'n/a'}`
  return {
    evidence: [
      { kind: 'automation-row', label: item.name, source, path: registryFile, confidence, detail },
    ],
    files: [
      {
        kind: 'registry',
        label: 'Automation registry',
        path: registryFile,
        confidence,
        source,
        detail: item.name,
      },
    ],
  }
}

function commandPreview(command: string): Findings {
  return {
    files: [],
    evidence: [
      {
        kind: 'run-command-preview',
        label: command,
        source: PURPOSE_SOURCE,
        confidence: 'explicit',
        detail: 'Preview only; Kelvo does not execute this command.',
      },
    ],
  }
}

function purposeFiles({ frame }: IndexSources, purpose: string): Findings {
  const found = extractPathRefs(purpose).flatMap((reference) => {
    const path = resolveReference(frame, reference)
    return path && existsSync(path) ? { reference, path } : []
  })
  return {
    files: found.map(({ reference, path }) => explicitFile(path, PURPOSE_SOURCE, reference)),
    evidence: found.map(({ reference, path }) => ({
      kind: 'file-reference',
      label: reference,
      source: PURPOSE_SOURCE,
      path,
      confidence: 'explicit',
    })),
  }
}

function explicitFile(path: string, source: string, detail: string): RelatedFileLink {
  const kind = kindOfPath(path)
  return { kind, label: visibleSigns(basename(path)), path, confidence: 'explicit', source, detail }
}

function jobFile({ frame }: IndexSources, job: JobFile): Findings {
  const { path, label } = job
  const detail = job.programArguments.join(' ')
  const confidence = 'explicit'
  const programs = job.programArguments.flatMap((argument) => {
    const program = argument.includes('/') ? resolveReference(frame, argument) : null
    const isNear = program && isInside(program, frame.workspaceRoot) && safeStat(program)?.isFile()
    return isNear ? explicitFile(program, label, argument) : []
  })
  return {
    files: [
      { kind: 'plist', label, path, confidence, source: 'LaunchAgent plist', detail },
      ...programs,
    ],
    evidence: [
      {
        kind: 'launchagent',
        label,
        source: relative(frame.workspaceRoot, path),
        path,
        confidence,
        detail,
      },
    ],
  }
}

function skillFiles({ skills }: IndexSources, text: string): Findings {
  const matches = matchSkills(skills, text).map(({ skill, explicit }) => ({
    label: skill.name,
    path: skill.path,
    confidence: (explicit ? 'explicit' : 'inferred') as Confidence,
    source: explicit ? PURPOSE_SOURCE : 'name/keyword match',
    detail: skill.summary || skill.rel || '',
  }))
  return {
    files: matches.filter(({ path }) => path).map((match) => ({ kind: 'skill', ...match })),
    evidence: matches.map(({ detail: _detail, ...match }) => ({ kind: 'skill-link', ...match })),
  }
}

function logFiles({ logs }: IndexSources, text: string): RelatedFileLink[] {
  const longWords = text.split(/\s+/).filter((word) => word.length > 4)
  const keys = [...new Set([text, ...longWords].map(slugOf))]
  return logs
    .filter(({ slug }) => keys.some((key) => slugsOverlap(slug, key)))
    .slice(0, LOGS_KEPT)
    .map(({ entry: { path, rel } }) => ({
      kind: 'log',
      label: visibleSigns(rel || basename(path)),
      path,
      confidence: 'inferred',
      source: 'log filename match',
      detail: rel,
    }))
}

function artifactFiles({ artifacts }: IndexSources, text: string): RelatedFileLink[] {
  return matchArtifacts(artifacts, text).map(({ label, path, rel }) => ({
    kind: 'artifact',
    label,
    path,
    confidence: 'inferred',
    source: 'artifact filename match',
    detail: rel,
  }))
}

export function indexLogs(logs: LogFileEntry[]): IndexSources['logs'] {
  return logs.map((entry) => ({ entry, slug: logSlug(entry) }))
}

const WEIGHT: Record<Confidence, number> = { explicit: 0, manual: 1, inferred: 2 }

function byWeight(a: RelatedFileLink, b: RelatedFileLink): number {
  return (
    WEIGHT[a.confidence] - WEIGHT[b.confidence] ||
    compareText(a.kind, b.kind) ||
    compareText(a.label, b.label)
  )
}

/** Keeps the first item of each identity. */
function distinct<Item>(items: Item[], identity: (item: Item) => unknown[]): Item[] {
  const seen = new Map<string, Item>()
  for (const item of items) {
    const key = JSON.stringify(identity(item))
    if (!seen.has(key)) seen.set(key, item)
  }
  return [...seen.values()]
}
