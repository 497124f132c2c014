import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { EngineSnapshotModel } from '../../shared/operations/model.ts'
import { createCollector } from './collection/collect.ts'
import { engineFrame } from './core/frame.ts'
import { isRunAsScript } from './core/run-as-script.ts'
import { fillPage } from './graph/fill-page.ts'
import { buildOrrelinGraphModel, type CoreGraph } from './graph/model.ts'
import { loadSubbuckets } from './graph/subbuckets.ts'

export { GENERIC_SUBBUCKETS } from './graph/generic-subbuckets.ts'
export { loadSubbuckets }

const frame = engineFrame(import.meta.url)
const subbuckets = loadSubbuckets(frame.coreRoot)

export function buildGraphModel(model: EngineSnapshotModel): CoreGraph {
  return buildOrrelinGraphModel(frame, subbuckets, model)
}

/** The Core's own graph as one page that needs nothing else. */
export function renderGraphHtml(model: EngineSnapshotModel): string {
  const files = {
    page: join(frame.engineRoot, 'core-page.html'),
    renderer: join(frame.engineRoot, 'graph-client.js'),
  }
  return fillPage(files, buildGraphModel(model))
}

/** Writes the page to a file and shows it in the system's browser. */
export async function writeAndOpen(words: string[]): Promise<string> {
  const option = '--out='
  const named = words.find((word) => word.startsWith(option))?.slice(option.length)
  const path = named || join(frame.engineRoot, 'kelvo-graph.html')
  const html = Buffer.from(renderGraphHtml(await createCollector(frame)()))
  writeFileSync(path, html)
  console.log(`kelvo: wrote ${path} (${html.length} bytes)`)
  if (!words.includes('--no-open')) {
    try {
      execFileSync('open', [path], { stdio: 'ignore' })
    } catch {
      console.log(`  (open it manually: ${path})`)
    }
  }
  return path
}

if (isRunAsScript(import.meta.url)) await writeAndOpen(process.argv.slice(2))
