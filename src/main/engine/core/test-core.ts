import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { SITE_DEFAULTS, type SiteConfig } from '../../application/core/site-config.ts'
import { temporaryFolder, writeFiles } from '../../application/test-folder.ts'
import { createFrame, type EngineFrame } from './frame.ts'

/** A Core of a few files, in a workspace of its own that goes when the test ends. */
export function createTestCore(
  files: Record<string, string>,
  site: Partial<SiteConfig> = {},
): EngineFrame {
  const workspace = temporaryFolder()
  const core = join(workspace, 'core')
  mkdirSync(core)
  writeFiles(core, files)
  return createFrame(core, join(workspace, 'engine'), { ...SITE_DEFAULTS, ...site })
}
