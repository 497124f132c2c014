import type { SkillCatalogItem } from '../../shared/skills/catalog.ts'
import type { WorkspacePackInstallation } from '../../shared/skills/installs.ts'
import type { SkillInstallation } from '../../shared/workspaces/types.ts'
import { installSkillFiles } from '../workspaces/skills.ts'
import { packMembers } from './packs.ts'
import { skillFiles } from './safe-files.ts'

/** Gives a skill, and the members of a pack before it, to the coding agents of one folder. */
export function installSkillToWorkspace(
  root: string,
  catalog: readonly SkillCatalogItem[],
  skill: SkillCatalogItem,
): SkillInstallation | WorkspacePackInstallation {
  const install = (item: SkillCatalogItem) => {
    const { agent, id, label, sourceRel, sourceDigest } = item
    const includes = item.isPack ? item.packIncludes : undefined
    // In a connected folder, the file of that name holds what the operator wrote.
    const files = skillFiles(item).filter(({ rel }) => rel !== 'personalization.md')
    const metadata = { label, sourceRel, sourceDigest, includes }
    return installSkillFiles(root, agent, id, files, metadata)
  }
  if (!skill.isPack) return install(skill)
  const children: SkillInstallation[] = []
  for (const member of packMembers(catalog, skill)) children.push(install(member))
  const { packIncludes: includes, packTotalCount: totalCount } = skill
  return {
    ...install(skill),
    children,
    pack: { includes, installedCount: children.length, totalCount },
  }
}
