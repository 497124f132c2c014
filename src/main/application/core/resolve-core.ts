import { existsSync, mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'

interface CoreResolution {
  coreRoot: string
  found: boolean
  source: 'env' | 'sibling' | 'legacy' | 'none'
  custom: boolean
}

/** A folder is a Core when it holds this file. */
export function agentRegistry(coreRoot: string): string {
  return join(coreRoot, 'agents', 'registry.json')
}

export function looksLikeCore(folder: string): boolean {
  return folder !== '' && existsSync(agentRegistry(folder))
}

/**
 * For whatever the app writes into the Core of its own accord. Fails while the Core is away, as on
 * an unplugged drive: a new folder in its place would pass for it, and stand in the way of its
 * return.
 */
export function makeCoreFolder(coreRoot: string, folder: string): void {
  requireCore(coreRoot)
  mkdirSync(folder, { recursive: true })
}

export function requireCore(coreRoot: string): void {
  if (!looksLikeCore(coreRoot)) throw new Error(`The Core isn't there at the moment: ${coreRoot}`)
}

/** For files that a Core may lack: throws if one is missing only because the Core is away. */
export function requireCoreUnlessThere(file: string, coreRoot: string): void {
  if (!existsSync(file)) requireCore(coreRoot)
}

/** An explicit path is final: when it is no Core, no other place is tried in its stead. */
export function resolveCore(
  appRoot: string,
  explicitPath: string | undefined = process.env.ORRELIN_CORE,
): CoreResolution {
  if (!appRoot) throw new Error('resolveCore: appRoot is required')
  if (explicitPath) {
    const coreRoot = resolve(explicitPath)
    return { coreRoot, found: looksLikeCore(coreRoot), source: 'env', custom: true }
  }
  const sibling = resolve(appRoot, '..', 'orrelin-core')
  if (looksLikeCore(sibling)) {
    return { coreRoot: sibling, found: true, source: 'sibling', custom: false }
  }
  const legacy = resolve(appRoot, '..', '..')
  if (looksLikeCore(legacy)) {
    return { coreRoot: legacy, found: true, source: 'legacy', custom: false }
  }
  return { coreRoot: sibling, found: false, source: 'none', custom: false }
}
