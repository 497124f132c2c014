import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { counted } from '../../shared/counted.ts'
import type { AdapterSync, NotInitialized } from '../../shared/workspaces/types.ts'
import { upsertAdapterBlock } from './adapter-block.ts'
import { appendNotification } from './feed.ts'
import { listInstalledSkills } from './installed-skills.ts'
import { locateLayer } from './layer-folder.ts'
import { ensureSkillLinks } from './skill-links.ts'

/**
 * Coding agents don't look into the layer, so its skills are linked where one of them looks and a
 * marked block in the workspace's agent documents tells the others. Writes only what changed.
 */
export function syncRuntimeAdapters(rootPath: string): AdapterSync | NotInitialized {
  const layer = locateLayer(rootPath)
  if (!existsSync(layer.manifestPath)) return { ok: false, reason: 'not-initialized' }
  const skills = listInstalledSkills(layer)
  const linkChanges = ensureSkillLinks(layer, skills)
  const docChanges = ['CLAUDE.md', 'AGENTS.md'].filter((name) =>
    upsertAdapterBlock(join(layer.root, name)),
  )
  if (linkChanges.length + docChanges.length > 0) {
    appendNotification(layer.root, {
      title: 'Runtime adapters synced',
      body: `${counted(skills.length, 'Orrelin skill')} exposed to Claude Code (.claude/skills) and Codex (CLAUDE.md/AGENTS.md).`,
      source: 'system',
    })
  }
  return { ok: true, skills: skills.length, linkChanges, docChanges }
}
