import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { SkillCatalogItem, SkillPackItem } from '../../shared/skills/catalog.ts'
import { errorMessage, isRecord, text } from '../../shared/values.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { safeSlug } from '../workspaces/layer-folder.ts'

/**
 * The ids of the skills that a pack brings along, in the order they are installed. Null for a skill
 * that is no pack; fails for one whose `pack.json` can't be followed.
 */
export function packIncludes(folder: string, agent: string, id: string): string[] | null {
  const file = join(folder, 'pack.json')
  if (!existsSync(file)) return null
  const pack = parsePack(readRegularFileSync(file).toString('utf8'), `${agent}/${id}`)
  if (![id, ''].includes(safeSlug(text(pack.id)))) {
    throw new Error(`Pack manifest id mismatch for ${agent}/${id}`)
  }
  if (![agent, ''].includes(safeSlug(text(pack.agent)))) {
    throw new Error(`Pack manifest agent mismatch for ${agent}/${id}`)
  }
  const includes = (Array.isArray(pack.includes) ? pack.includes : [])
    .map((include) => text(include).trim())
    .filter(Boolean)
  for (const include of includes) {
    if (safeSlug(include) !== include) throw new Error(`Invalid skill pack include: ${include}`)
    if (include === id) throw new Error(`Skill pack cannot include itself: ${id}`)
  }
  return includes
}

function parsePack(content: string, name: string): Record<string, unknown> {
  let pack: unknown
  try {
    pack = JSON.parse(content)
  } catch (error) {
    throw new Error(`The pack.json of ${name} can't be read: ${errorMessage(error)}`)
  }
  if (!isRecord(pack)) throw new Error('Invalid skill pack manifest')
  return pack
}

/** The skills of a pack, one by one: those before one that can't be installed stay installed. */
export function* packMembers(
  catalog: readonly SkillCatalogItem[],
  pack: SkillPackItem,
): Generator<SkillCatalogItem> {
  for (const id of pack.packIncludes) {
    const member = catalog.find((skill) => skill.id === id)
    if (!member) throw new Error(`Pack include not found: ${id}`)
    if (member.isPack) throw new Error(`Nested skill packs are not supported: ${id}`)
    yield member
  }
}
