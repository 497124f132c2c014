/** One skill that an agent can be given: an instruction folder for coding agents. */
export type SkillCatalogItem = SkillPackItem | (SkillFacts & { isPack?: undefined })

interface SkillFacts {
  id: string
  agent: string
  label: string
  description: string
  /** Relative to the Core; a skill that came with the app is named in the same way. */
  sourceRel: string
  /** It came with the app, whose own files can't be revealed. */
  isBundled: boolean
  sourcePath: string
  sourceSkillMd: string
  sourceDigest: string
  installed: boolean
  installedAt: string | null
  installedPath: string | null
  personalizationPath: string | null
  /** The source has changed since the skill was installed. */
  updateAvailable: boolean
}

/** A skill that brings others of the same agent along. */
export interface SkillPackItem extends SkillFacts {
  isPack: true
  /** Their ids, in the order they are installed. */
  packIncludes: string[]
  packInstalledCount: number
  packTotalCount: number
  packInstalled: boolean
}

export type SkillCatalogListing =
  | {
      ok: true
      agent: string
      /** Where the Core keeps the agent's skills; it may not exist. */
      sourceRoot: string
      installRoot: string
      skills: SkillCatalogItem[]
    }
  | { ok: false; error: string; agent?: string; skills: SkillCatalogItem[] }
