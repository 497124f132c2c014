import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { engineModule } from '../application/core/engine-modules.ts'
import { type BuiltDocument, withRevision } from './revision.ts'

/** The Core's own graph, as the app shows it. */
export async function constellationHtml(engineFolder: string): Promise<BuiltDocument> {
  const [{ collect }, { renderGraphHtml }] = await Promise.all([
    engineModule<typeof import('../engine/collect.ts')>(engineFolder, 'collect'),
    engineModule<typeof import('../engine/graph.ts')>(engineFolder, 'graph'),
  ])
  return withRevision(joinToApp(renderGraphHtml(await collect()), engineFolder))
}

/** Adds the script that lets a graph document open files and obey the app, before its own scripts. */
export function joinToApp(page: string, engineFolder: string): string {
  const block = readFileSync(join(engineFolder, 'host-block.html'), 'utf8')
  return page.replace('<head>', () => `<head>${block}`)
}
