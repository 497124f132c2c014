import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { text } from '../../shared/values.ts'
import { readFolder } from '../application/storage/files.ts'
import { isInPlace, type LayerFolder, readRecordInside } from './layer-folder.ts'

const { compare } = new Intl.Collator()

export interface InstalledSkill {
  agent: string
  id: string
  label: string
  dir: string
}

/** No agent reads as many. A folder from elsewhere may bring any number, and each takes a while. */
const MOST_SKILLS = 500

/** A skill counts once its folder holds `SKILL.md`. */
export function listInstalledSkills(layer: LayerFolder): InstalledSkill[] {
  const agentsFolder = join(layer.path, 'agents')
  return foldersIn(agentsFolder)
    .flatMap((agent) =>
      foldersIn(join(agentsFolder, agent, 'skills')).map((id) => ({
        agent,
        id,
        dir: join(agentsFolder, agent, 'skills', id),
      })),
    )
    .sort((a, b) => compare(`${a.agent}/${a.id}`, `${b.agent}/${b.id}`))
    .slice(0, MOST_SKILLS)
    .filter(({ dir }) => isInPlace(layer.root, dir) && existsSync(join(dir, 'SKILL.md')))
    .map((skill) => {
      const manifest = readRecordInside(layer.root, join(skill.dir, 'manifest.json'))
      return { ...skill, label: text(manifest?.label) || skill.id }
    })
}

function foldersIn(folder: string): string[] {
  return readFolder(folder)
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
}
