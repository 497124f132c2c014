import { basename, join, relative } from 'node:path'
import type { DeliverableRecord } from '../../../shared/operations/types.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import { safeStat } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import type { ProjectGroup, ProjectRegistry } from '../core/project-registry.ts'
import { listFiles } from '../core/reading.ts'

const DELIVERABLES_KEPT = 80
const STALE_AFTER_HOURS: Record<string, number> = { handoff: 168, report: 72, strategy: 72 }
const OTHERWISE_STALE_AFTER_HOURS = 336

/** Reports, hand-offs and the like, newest first. If there are too many, the registry's are kept. */
export function findDeliverables(
  frame: EngineFrame,
  registry: ProjectRegistry,
  now: number,
): DeliverableRecord[] {
  const found = deliverableFolders(frame.site.legacyClientRoot)
    .flatMap(([folder, kind]) =>
      listFiles(join(frame.coreRoot, folder), 2)
        .filter((path) => /\.(?:md|json|csv|txt)$/i.test(path))
        .map((path) => ({ path, kind })),
    )
    .slice(0, DELIVERABLES_KEPT)
    .map(({ path, kind }) => describeFile(frame, registry.groups, path, kind, now))
  const listed = registry.deliverables as unknown as DeliverableRecord[]
  return [...listed, ...found]
    .slice(0, DELIVERABLES_KEPT)
    .sort((a, b) => (Number(b.updatedMs) || 0) - (Number(a.updatedMs) || 0))
}

function deliverableFolders(legacyClientRoot: string): [folder: string, kind: string][] {
  const content: [string, string][] = [
    ['reports', 'report'],
    ['strategy', 'strategy'],
    ['creative', 'creative'],
  ]
  return [
    ['orrelin-mind/archive/reports', 'report'],
    ['orrelin-mind/handoffs', 'handoff'],
    ...(legacyClientRoot
      ? content.map(([folder, kind]): [string, string] => [join(legacyClientRoot, folder), kind])
      : []),
    ...content,
    ['handoffs', 'handoff'],
  ]
}

function describeFile(
  frame: EngineFrame,
  groups: ProjectGroup[],
  path: string,
  kind: string,
  now: number,
): DeliverableRecord {
  const updatedMs = safeStat(path)?.mtimeMs ?? 0
  const rel = relative(frame.workspaceRoot, path)
  const limit = STALE_AFTER_HOURS[kind] ?? OTHERWISE_STALE_AFTER_HOURS
  return {
    id: relative(frame.coreRoot, path),
    label: visibleSigns(basename(path)),
    kind,
    status: now - updatedMs > limit * 3_600_000 ? 'stale' : 'fresh',
    path,
    updatedMs,
    rel,
    groups: fileGroups(groups, rel.toLowerCase()),
  }
}

function fileGroups(groups: ProjectGroup[], text: string): string[] {
  const matched = groups
    .filter((group) => group.terms.some((term) => text.includes(term)))
    .map((group) => group.id)
  const fallback = /report|strategy|handoff/.test(text) ? 'infra' : 'content'
  return [...new Set([...(matched.length > 0 ? matched : [fallback]), 'all'])]
}
