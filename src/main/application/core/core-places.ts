import { posix } from 'node:path'

export const ARCHIVED_SNAPSHOT = 'orrelin-mind/archive/runtime-snapshots/model-b-2026-06-03'

/**
 * Graphs and reports name files of the Core by paths that may have moved since. These are the
 * places to look, the named one first.
 */
export function workspaceFileAliases(rel: string, legacyClientRoot: string): string[] {
  const path = rel.replace(/^[./]+/, '')
  // Without its dot a folder such as `.claude` would never be found.
  const asGiven = rel.replace(/^(?:\.{0,2}\/)+/, '')
  const startsWith = (...folders: string[]) => folders.some((folder) => path.startsWith(folder))
  const aliases = [asGiven, path]
  if (path === 'AUTOMATIONS.md') aliases.push('orrelin-mind/AUTOMATIONS.md')
  if (startsWith('reports/')) aliases.push(`orrelin-mind/archive/${path}`)
  if (legacyClientRoot && startsWith('reports/', 'strategy/', 'creative/', 'data/')) {
    aliases.push(`${legacyClientRoot}/${path}`)
  }
  if (startsWith('data/outreach/')) {
    const name = posix.basename(path)
    aliases.push(`orrelin-mind/runtime/outreach/${name}`, `${ARCHIVED_SNAPSHOT}/outreach/${name}`)
  }
  if (startsWith('inbox/')) {
    aliases.push(`orrelin-mind/runtime/${path}`, `${ARCHIVED_SNAPSHOT}/${path}`)
  }
  return [
    ...new Set(aliases.filter((alias) => alias !== '').map((alias) => posix.normalize(alias))),
  ]
}
