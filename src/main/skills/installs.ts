/*
 * Copies skills from their source into a folder for each on this machine, and records them in a
 * manifest and a common registry. `installAgentSkill` decides between a single skill and a pack,
 * and sends each through `installSingleAgentSkill`. There the instructions in `base` are replaced,
 * while notes and lessons are created only where they are missing. Errors become part of the
 * answer, together with what had been installed until then.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { SkillCatalogItem } from '../../shared/skills/catalog.ts'
import type {
  PackInstallResult,
  SkillInstallManifest,
  SkillInstallResult,
} from '../../shared/skills/installs.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import {
  readJsonRecord,
  writeFileAtomically,
  writeFileIfMissing,
} from '../application/storage/files.ts'
import { replaceSkillFiles } from '../workspaces/skill-files.ts'
import { packMembers } from './packs.ts'
import { installedSkillManifest, type SkillPlaces, skillInstallDir } from './places.ts'
import { compareLabels, type SkillSourceFile, skillFiles } from './safe-files.ts'

const LESSONS_POLICY =
  'Local lessons are user-specific until explicitly reviewed and promoted into a shared base skill.'

export interface InstallOutcome {
  answer: SkillInstallResult | PackInstallResult | { ok: false; error: string }
  /** All that was installed, also when a pack was given up half-way. */
  installed: SkillInstallManifest[]
}

/** Installs a skill on this machine, or brings it up to date. The members of a pack come first. */
export function installAgentSkill(
  places: SkillPlaces,
  catalog: readonly SkillCatalogItem[],
  skill: SkillCatalogItem,
): InstallOutcome {
  // Filled after each single install and shared by all three ways out, so that the caller can log
  // members even when the pack fails.
  const installed: SkillInstallManifest[] = []
  const install = (item: SkillCatalogItem) => {
    const result = installSingleAgentSkill(places, item)
    installed.push(result.manifest)
    return result
  }
  try {
    if (!skill.isPack) return { answer: install(skill), installed }
    const members: SkillInstallResult[] = []
    // Members are installed while the list is being drawn. With `reading` and `missing`, the first
    // is in place before the second raises its error.
    for (const member of packMembers(catalog, skill)) members.push(install(member))
    const { packIncludes: includes, packTotalCount: totalCount } = skill
    // The pack follows its members, so on a first install its manifest appears only once all of
    // them are there. The catalog was read before they were installed, hence the count is set
    // here: two members give 2 of 2.
    const answer: PackInstallResult = {
      ...install({ ...skill, packInstalledCount: totalCount, packInstalled: true }),
      children: members.map((member) => member.skill),
      childManifests: members.map((member) => member.manifest),
      pack: { includes, installedCount: members.length, totalCount },
    }
    return { answer, installed }
  } catch (error) {
    return { answer: { ok: false, error: errorMessage(error) }, installed }
  }
}

/** Installs one skill. What the operator wrote for it and what was learned stays as it is. */
function installSingleAgentSkill(places: SkillPlaces, skill: SkillCatalogItem): SkillInstallResult {
  const { agent, id, label, description, sourceRel, sourceDigest } = skill
  const folder = skillInstallDir(places, agent, id)
  // Read before the folder is touched: if this throws, the former install stays as it was.
  const files = skillFiles(skill)
  // Has to be read before the new manifest takes its place, since the first date of installation
  // is known only from there.
  const former = installedSkillManifest(places, agent, id)
  const base = join(folder, 'base')
  const copiedFiles = replaceSkillFiles(base, files, findInTheWay(base, files))
  const now = new Date().toISOString()
  const manifest: SkillInstallManifest = {
    schemaVersion: 1,
    id,
    agent,
    label,
    description,
    sourceType: 'core-agent-skill',
    sourceRel,
    sourceDigest,
    installedPath: folder,
    installedAt: text(former?.installedAt) || now,
    updatedAt: now,
    basePath: base,
    personalizationPath: join(folder, 'personalization.md'),
    lessonsPath: join(folder, 'lessons.jsonl'),
    copiedFiles,
    selfImprovement: { lessonsFile: 'lessons.jsonl', policy: LESSONS_POLICY },
  }
  // On an update both files exist already and are left alone, so a changed label doesn't reach the
  // heading of older notes.
  writeFileIfMissing(manifest.personalizationPath, personalizationTemplate(label))
  writeFileIfMissing(manifest.lessonsPath, '')
  // Follows the files, because the manifest is what makes a skill count as installed. A first
  // install that breaks off earlier leaves none.
  writeDocument(join(folder, 'manifest.json'), manifest)
  writeSkillInstallRegistry(places, manifest)
  // The item is brought up to date by hand, which spares reading the catalog again.
  return {
    ok: true,
    skill: {
      ...skill,
      installed: true,
      installedAt: manifest.installedAt,
      installedPath: folder,
      personalizationPath: manifest.personalizationPath,
      updateAvailable: false,
    },
    manifest,
  }
}

/**
 * Installed files that are in the way of new ones, as "calls.md" is of "calls.md/first.md". Others that
 * the skill's source has dropped may stay.
 */
function findInTheWay(base: string, files: readonly SkillSourceFile[]): string[] {
  // On a first install there is no folder to list, and `readdirSync` would throw.
  if (!existsSync(base)) return []
  // Looks both ways. An installed `old/script.md` blocks a new `old/script.md/part.md`, and an
  // installed `old/script.md/part.md` blocks a new `old/script.md`. Windows lists with
  // backslashes, which would match neither.
  return readdirSync(base, { recursive: true, encoding: 'utf8' })
    .map((path) => path.replaceAll('\\', '/'))
    .filter((path) => files.some(({ rel }) => isBelow(rel, path) || isBelow(path, rel)))
}

/**
 * The slash keeps `calls-2/a.md` from counting as below `calls`. A path isn't below itself, so a
 * file that is merely updated isn't in the way.
 */
function isBelow(path: string, folder: string): boolean {
  return path.startsWith(`${folder}/`)
}

function personalizationTemplate(label: string): string {
  const sections = [
    'Workflow preferences',
    'Examples that worked',
    'Constraints',
    'Improvement notes',
  ]
  // Each piece ends with a line break and is joined by another, which makes the blank lines
  // between them.
  return [
    `# ${label} personalization\n`,
    `Local overlay for ${label}. Keep user, workspace, client, and workflow-specific details here so the base skill can update without losing local context.\n`,
    sections.map((section) => `## ${section}\n- \n`).join('\n'),
  ].join('\n')
}

/** One row for each skill on this machine, for people and other programs. */
function writeSkillInstallRegistry(
  { installRoot }: SkillPlaces,
  { agent, id, ...manifest }: SkillInstallManifest,
): void {
  const file = join(installRoot, 'registry.json')
  const stored = readJsonRecord(file)
  // A registry without a list of skills is started anew, and then holds this one row. From a sound
  // one, fields unknown here are carried over.
  const registry = Array.isArray(stored?.skills) ? stored : { version: 1, skills: [] }
  const { label, installedPath, installedAt, updatedAt, sourceRel, sourceDigest } = manifest
  const key = `${agent}/${id}`
  const row = {
    ...{ key, agent, id, label, installedPath, installedAt, updatedAt },
    ...{ sourceRel, sourceDigest },
  }
  // The former row of this skill goes and the new one is added, so an update doesn't double it.
  // Rows are compared by agent and id, not by their stored `key`.
  const others = (registry.skills as unknown[]).filter((other) => keyOf(other) !== key)
  writeDocument(file, {
    ...registry,
    updatedAt: new Date().toISOString(),
    skills: [...others, row].sort((a, b) => compareLabels(keyOf(a), keyOf(b))),
  })
}

function keyOf(row: unknown): string {
  const { agent, id } = record(row)
  return `${text(agent)}/${text(id)}`
}

function writeDocument(file: string, value: unknown): void {
  writeFileAtomically(file, `${JSON.stringify(value, null, 2)}\n`)
}
