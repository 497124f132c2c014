/*
 * Builds the list of an agent's skills from two roots, the Core and the vault that comes with the
 * app. `findSkills` turns folder entries into sources, `readCatalog` merges them by id, and
 * `skillCatalogItem` reads each document and adds what the install folder says about it.
 * Everything is read from disk at each call, and nothing is cached here.
 */
import { join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { SkillCatalogItem } from '../../shared/skills/catalog.ts'
import { text } from '../../shared/values.ts'
import { readFolder, safeStat } from '../application/storage/files.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { safeSlug } from '../workspaces/layer-folder.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import { packIncludes } from './packs.ts'
import {
  agentSkillsRel,
  installedSkillManifest,
  type SkillPlaces,
  skillInstallDir,
} from './places.ts'
import { compareLabels, skillSourceDigest } from './safe-files.ts'
import { skillDescriptionFromMarkdown, skillTitleFromMarkdown } from './skill-document.ts'

interface SkillSource {
  id: string
  /**
   * The same as `document` for a single file, which is how `skillCatalogItem` tells the two kinds
   * apart.
   */
  path: string
  /** Its instructions: in the folder, or the skill itself when it is a single file. */
  document: string
  rel: string
}

/** Every skill of an agent by label: those of the Core, and what the app brings beyond them. */
export function readCatalog(places: SkillPlaces, agent: string): SkillCatalogItem[] {
  if (!agent) return []
  const found = new Map<string, SkillSource>()
  // Two entries of the Core can come down to one id; the later one in name order then replaces the
  // earlier.
  for (const source of findSkills(places.coreRoot, agent)) found.set(source.id, source)
  for (const source of findSkills(places.vault, agent)) {
    // The Core comes first and is never replaced, so a skill of the same id in the vault stays
    // hidden.
    if (!found.has(source.id)) found.set(source.id, source)
  }
  return [...found.values()]
    .map((source) => skillCatalogItem(places, agent, source))
    .sort((a, b) => compareLabels(a.label, b.label))
}

/** A folder that holds a `SKILL.md`, or a document that stands alone. */
function findSkills(root: string, agent: string): SkillSource[] {
  const folder = agentSkillsRel(agent)
  return readFolder(join(root, folder))
    .filter(({ name }) => !name.startsWith('.'))
    .sort((a, b) => compareText(a.name, b.name))
    .flatMap((entry) => {
      const rel = `${folder}/${entry.name}`
      const path = join(root, rel)
      const document = join(path, 'SKILL.md')
      // A link to a folder is neither a directory nor a file as an entry, so it is passed over
      // here and below.
      if (entry.isDirectory() && safeStat(document)?.isFile()) {
        return [{ id: safeSlug(entry.name), path, document, rel }]
      }
      if (entry.isFile() && /\.md$/i.test(entry.name)) {
        // Cuts the three characters of `.md`, in whatever case they are written.
        return [{ id: safeSlug(entry.name.slice(0, -3)), path, document: path, rel }]
      }
      return []
    })
    .filter(({ id }) => id !== '')
}

function skillCatalogItem(
  places: SkillPlaces,
  agent: string,
  { id, path, document, rel }: SkillSource,
): SkillCatalogItem {
  // An error here or in `packIncludes` is not caught, so a single bad skill makes the catalog of
  // its agent fail.
  const markdown = readRegularFileSync(document).toString('utf8')
  // The label for a document that gives no title: `call_notes.md` becomes `call notes.md`.
  const name = rel.slice(rel.lastIndexOf('/') + 1).replace(/[-_]+/g, ' ')
  const sourceDigest = skillSourceDigest(path)
  const skill = {
    id,
    agent,
    label: skillTitleFromMarkdown(markdown, name),
    description: skillDescriptionFromMarkdown(markdown),
    sourceRel: rel,
    isBundled: isInside(path, places.vault),
    sourcePath: path,
    sourceSkillMd: document,
    sourceDigest,
    ...installState(places, agent, id, sourceDigest),
  }
  // A single file has no folder that could hold a pack's manifest.
  const includes = path === document ? null : packIncludes(path, agent, id)
  if (!includes) return skill
  // Goes by the manifests in the install folder, so an include that no root offers simply counts
  // as not installed.
  const installed = includes.filter((include) => installedSkillManifest(places, agent, include))
  return {
    ...skill,
    isPack: true,
    packIncludes: includes,
    packInstalledCount: installed.length,
    packTotalCount: includes.length,
    packInstalled: installed.length === includes.length,
  }
}

function installState(places: SkillPlaces, agent: string, id: string, sourceDigest: string) {
  const manifest = installedSkillManifest(places, agent, id)
  const folder = skillInstallDir(places, agent, id)
  const installedDigest = text(manifest?.sourceDigest)
  // Both paths are null without a manifest. A manifest without a digest offers no update, since it
  // can't be told whether the source has changed; one that says `old` does, as soon as the source
  // hashes to something else.
  return {
    installed: manifest !== null,
    installedAt: text(manifest?.installedAt) || null,
    installedPath: manifest && folder,
    personalizationPath: manifest && join(folder, 'personalization.md'),
    updateAvailable: installedDigest !== '' && installedDigest !== sourceDigest,
  }
}
