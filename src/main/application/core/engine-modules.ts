import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * Loads a module of the engine folder by its name; each process and thread loads it once.
 * `engineModule<typeof import('../../engine/collect.ts')>(folder, 'collect')` knows its exports.
 */
export function engineModule<Module>(engineFolder: string, name: string): Promise<Module> {
  const built = join(engineFolder, `${name}.js`)
  // Tests load the sources.
  const file = existsSync(built) ? built : join(engineFolder, `${name}.ts`)
  return import(pathToFileURL(file).href)
}
