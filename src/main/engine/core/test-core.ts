import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { SITE_DEFAULTS, type SiteConfig } from '../site-config.ts'
import { createFrame, type EngineFrame } from './frame.ts'

/** A Core of a few files, in a workspace of its own that goes when the test ends. */
export function createTestCore(
  files: Record<string, string>,
  site: Partial<SiteConfig> = {},
): EngineFrame {
  const workspace = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-engine-')))
  onTestFinished(() => rmSync(workspace, { recursive: true, force: true }))
  const core = join(workspace, 'core')
  mkdirSync(core)
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(core, path)), { recursive: true })
    writeFileSync(join(core, path), content)
  }
  return createFrame(core, join(workspace, 'engine'), { ...SITE_DEFAULTS, ...site })
}
