import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { resolveCoreRoot, type SiteConfig, siteConfig } from '../../application/core/site-config.ts'
import { firstExisting } from '../../application/storage/files.ts'

/** Where an engine module reads, settled when it is loaded. */
export interface EngineFrame {
  coreRoot: string
  /** Holds the Core and its sibling repositories. */
  workspaceRoot: string
  engineRoot: string
  site: Readonly<SiteConfig>
  /** The first of several places in the Core that exists, else the first. */
  locate(...relativePaths: [string, ...string[]]): string
}

export function engineFrame(moduleUrl: string): EngineFrame {
  return createFrame(resolveCoreRoot(), dirname(fileURLToPath(moduleUrl)), siteConfig())
}

export function createFrame(
  coreRoot: string,
  engineRoot: string,
  site: Readonly<SiteConfig>,
): EngineFrame {
  return {
    coreRoot,
    workspaceRoot: dirname(coreRoot),
    engineRoot,
    site,
    locate: (first, ...others) =>
      firstExisting(join(coreRoot, first), ...others.map((path) => join(coreRoot, path))),
  }
}
