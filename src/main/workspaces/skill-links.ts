import { lstatSync, mkdirSync, readdirSync, realpathSync, symlinkSync } from 'node:fs'
import { join, relative } from 'node:path'
import { tryRemove } from '../application/storage/files.ts'
import type { InstalledSkill } from './installed-skills.ts'
import type { LayerFolder } from './layer-folder.ts'
import { isInside, isInsideReal, realPathForGuard } from './path-boundary.ts'

/**
 * Keeps one relative link for each installed skill in `.claude/skills`. The app owns only links
 * that lead into the layer or nowhere; everything else there is the operator's. Answers the changes.
 */
export function ensureSkillLinks(layer: LayerFolder, skills: readonly InstalledSkill[]): string[] {
  const folder = join(layer.root, '.claude', 'skills')
  if (!isInsideReal(folder, layer.root)) return []
  const changes: string[] = []
  const layerPath = realPathForGuard(layer.path)
  const wanted = linkNames(skills)
  try {
    mkdirSync(folder, { recursive: true })
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      if (!entry.isSymbolicLink()) continue
      const target = linkTarget(join(folder, entry.name))
      if (target && !isInside(target, layerPath)) continue
      const skill = wanted.get(entry.name)
      if (target && skill && target === realPathForGuard(skill.dir)) continue
      if (tryRemove(join(folder, entry.name))) changes.push(`unlinked ${entry.name}`)
    }
  } catch {
    return changes
  }
  for (const [name, skill] of wanted) {
    const link = join(folder, name)
    // Whatever still stands under the name is either right already or the operator's.
    if (lstatSync(link, { throwIfNoEntry: false })) continue
    try {
      symlinkSync(relative(realPathForGuard(folder), realPathForGuard(skill.dir)), link, 'dir')
      changes.push(`linked ${name}`)
    } catch {
      // Some systems allow links to administrators only; the agents' documents name the folder too.
    }
  }
  return changes
}

/** The first skill of an id owns the plain name. */
function linkNames(skills: readonly InstalledSkill[]): Map<string, InstalledSkill> {
  const names = new Map<string, InstalledSkill>()
  for (const skill of skills) {
    names.set(names.has(skill.id) ? `${skill.agent}-${skill.id}` : skill.id, skill)
  }
  return names
}

/** Null for a broken link. */
function linkTarget(link: string): string | null {
  try {
    return realpathSync.native(link)
  } catch {
    return null
  }
}
