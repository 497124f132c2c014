/*
 * Shows an installed skill and saves the operator's notes on it. Both ways begin with
 * `findInstalledSkill`, which refuses a skill without a manifest. The notes and lessons lie beside
 * the `base` folder with the copied instructions, not within it.
 */
import { join } from 'node:path'
import type { InstalledSkillView, SkillInstallManifest } from '../../shared/skills/installs.ts'
import { text } from '../../shared/values.ts'
import { readText, writeFileAtomically } from '../application/storage/files.ts'
import { readLastLines } from '../application/storage/json-lines.ts'
import { safeSlug } from '../workspaces/layer-folder.ts'
import { isInsideReal } from '../workspaces/path-boundary.ts'
import { installedSkillManifest, type SkillPlaces, skillInstallDir } from './places.ts'

/**
 * 256,000 bytes of UTF-8, not characters: an "é" takes two of them.
 */
const SKILL_PERSONALIZATION_MAX_BYTES = 250 * 1024
const LESSONS_SHOWN = 20

export function openInstalledSkill(
  places: SkillPlaces,
  agentId: unknown,
  skillId: unknown,
): InstalledSkillView {
  const { folder, manifest } = findInstalledSkill(places, agentId, skillId)
  const paths = {
    installDir: folder,
    skillMd: join(folder, 'base', 'SKILL.md'),
    personalizationPath: join(folder, 'personalization.md'),
    lessonsPath: join(folder, 'lessons.jsonl'),
  }
  // A document or notes that `readText` answers with null show as empty text, so the view still
  // opens.
  return {
    manifest: manifest as unknown as SkillInstallManifest,
    skillMarkdown: readText(paths.skillMd) ?? '',
    personalization: readText(paths.personalizationPath) ?? '',
    lessons: readLastLines(paths.lessonsPath, LESSONS_SHOWN),
    paths,
  }
}

export function saveSkillPersonalization(
  places: SkillPlaces,
  agentId: unknown,
  skillId: unknown,
  content: unknown,
): { path: string; updatedAt: string } {
  const { folder } = findInstalledSkill(places, agentId, skillId)
  const personalization = text(content)
  // Measured before the closing line break is added, so the file itself may be one byte longer.
  if (Buffer.byteLength(personalization) > SKILL_PERSONALIZATION_MAX_BYTES) {
    throw new Error('Personalization is too large')
  }
  const path = join(folder, 'personalization.md')
  // Has to come before the write, which would otherwise follow wherever the path leads.
  if (!isInsideReal(path, folder)) throw new Error('Invalid personalization path')
  // Sees to a line break at the end without doubling one: `Be brief.` gains it, `Be brief.\n`
  // stays as it is, and empty text becomes a single line break.
  writeFileAtomically(path, personalization.replace(/\n?$/, '\n'))
  return { path, updatedAt: new Date().toISOString() }
}

function findInstalledSkill(places: SkillPlaces, agentId: unknown, skillId: unknown) {
  const agent = safeSlug(text(agentId))
  const skill = safeSlug(text(skillId))
  // An id of which no slug is left is treated like a skill that isn't installed, and never reaches
  // the lookup.
  const manifest = agent && skill ? installedSkillManifest(places, agent, skill) : null
  if (!manifest) throw new Error('Skill is not installed')
  return { folder: skillInstallDir(places, agent, skill), manifest }
}
