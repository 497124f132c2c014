import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { record, textList } from '../../shared/values.ts'
import type { SkillInstallation, WorkspaceSkillManifest } from '../../shared/workspaces/types.ts'
import { syncRuntimeAdapters } from './adapters.ts'
import { appendNotification } from './feed.ts'
import {
  type LayerFolder,
  locateLayer,
  readManifest,
  readRecordInside,
  relPath,
  requireInPlace,
  safeSlug,
  writeIfMissing,
  writeJsonInside,
} from './layer-folder.ts'
import { isInsideReal } from './path-boundary.ts'
import { replaceSkillFiles, type SkillFile } from './skill-files.ts'

interface SkillMetadata {
  label?: string
  sourceRel?: string
  sourceDigest?: string
  /** Ids of the members; only a pack has them. */
  includes?: string[]
}

const PERSONALIZATION = 'personalization.md'
const LESSONS = 'lessons.jsonl'
/** Never removed as outdated files of the skill, even if a manifest from elsewhere lists them. */
const OPERATORS_OWN = [PERSONALIZATION, LESSONS]

/** Puts a skill into the workspace's layer and shows it to the coding agents there. */
export function installSkillFiles(
  rootPath: string,
  agentId: string,
  skillId: string,
  files: readonly SkillFile[],
  metadata: SkillMetadata = {},
): SkillInstallation {
  const layer = locateLayer(rootPath)
  const agent = slugOf(agentId)
  const skill = slugOf(skillId)
  const installDir = join(layer.path, 'agents', agent, 'skills', skill)
  if (!isInsideReal(installDir, layer.path)) throw new Error('Invalid workspace skill path')
  mkdirSync(requireInPlace(layer.root, installDir), { recursive: true })

  const manifestPath = join(installDir, 'manifest.json')
  const former = textList(readRecordInside(layer.root, manifestPath)?.copiedFiles)
  const copiedFiles = replaceSkillFiles(
    installDir,
    files,
    former.filter((path) => !OPERATORS_OWN.includes(path)),
  )
  const label = metadata.label || skill
  writeIfMissing(
    layer.root,
    join(installDir, PERSONALIZATION),
    `# ${label} workspace personalization\n\nWorkspace-local overlay. Keep project-specific preferences, sources, and constraints here.\n`,
  )
  writeIfMissing(layer.root, join(installDir, LESSONS), '')
  const manifest: WorkspaceSkillManifest = {
    schemaVersion: 1,
    agent,
    id: skill,
    label,
    sourceRel: metadata.sourceRel || null,
    sourceDigest: metadata.sourceDigest || null,
    installedAt: new Date().toISOString(),
    installedPath: installDir,
    copiedFiles,
  }
  writeJsonInside(layer.root, manifestPath, manifest)
  appendNotification(layer.root, {
    title: `Skill installed: ${label}`,
    body: `${agent} can now use ${label} in this workspace.`,
    source: `agent:${agent}`,
  })
  if (metadata.includes) recordPack(layer, agent, skill)
  return {
    ok: true,
    root: layer.root,
    installDir,
    rel: relPath(layer.root, installDir),
    manifest,
    adapters: syncAdaptersOrNull(layer.root),
  }
}

function slugOf(id: string): string {
  const slug = safeSlug(id)
  if (!slug || slug !== id.toLowerCase()) throw new Error('Invalid skill target')
  return slug
}

function recordPack(layer: LayerFolder, agent: string, pack: string): void {
  const manifest = readManifest(layer)
  if (!manifest) return
  const agents = record(manifest.agents)
  const entry = record(agents[agent])
  const skillsRoot = `.orrelin/agents/${agent}/skills`
  const installedPacks = [...new Set([...textList(entry.installedPacks), pack])].sort()
  writeJsonInside(layer.root, layer.manifestPath, {
    ...manifest,
    agents: { ...agents, [agent]: { ...entry, installedPacks, skillsRoot } },
    updatedAt: new Date().toISOString(),
  })
}

function syncAdaptersOrNull(root: string): SkillInstallation['adapters'] {
  try {
    return syncRuntimeAdapters(root)
  } catch {
    return null
  }
}
