import { join } from 'node:path'
import type { StartUp } from '../application/lifetime/startup.ts'
import { readJsonRecord } from '../application/storage/files.ts'

/** Where skills come from and where they are installed. */
export interface SkillPlaces {
  coreRoot: string
  /** The skills that come with the app. It is never written. */
  vault: string
  /** Everything that is installed on this machine. */
  installRoot: string
}

export function skillPlaces({
  CORE_ROOT,
  MAIN_FOLDER,
  USER_DATA,
}: Pick<StartUp, 'CORE_ROOT' | 'MAIN_FOLDER' | 'USER_DATA'>): SkillPlaces {
  return {
    coreRoot: CORE_ROOT,
    vault: join(MAIN_FOLDER, 'skill-vault'),
    installRoot: join(USER_DATA, 'skills'),
  }
}

/** Where an agent's skills lie, within the Core and within the app's own skills alike. */
export function agentSkillsRel(agent: string): string {
  return `agents/${agent}/skills`
}

/** Takes ids as the catalog gives them, which are safe to use in a path. */
export function skillInstallDir(
  { installRoot }: SkillPlaces,
  agent: string,
  skill: string,
): string {
  return join(installRoot, 'installed', agent, skill)
}

/** Null for a skill that isn't installed. Whatever it holds may have been edited since. */
export function installedSkillManifest(
  places: SkillPlaces,
  agent: string,
  skill: string,
): Record<string, unknown> | null {
  return readJsonRecord(join(skillInstallDir(places, agent, skill), 'manifest.json'))
}
