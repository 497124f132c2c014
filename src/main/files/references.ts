import { existsSync } from 'node:fs'
import { basename, extname, join, relative } from 'node:path'
import type { ReferenceRow, ReferenceSearchResult } from '../../shared/files/types.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { firstExisting, safeStat } from '../application/storage/files.ts'
import { redact } from '../application/storage/redact.ts'
import { readRegularFile } from '../application/storage/regular-files.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import { createEventLoopYield } from './event-loop-yield.ts'
import type { createEntries } from './file-entries.ts'
import { walk } from './walk-files.ts'
import { createCoreNaming, withSlashes } from './workspace-paths.ts'

const MAX_ROWS = 240
const MAX_PREVIEW = 260
const MAX_FILE_BYTES = 2 * 1024 * 1024
const FOLDER_DEPTH = 7
const TEXT_EXTENSIONS = new Set(
  'md json jsonl js cjs mjs ts tsx sh plist html css txt yml yaml'
    .split(' ')
    .map((extension) => `.${extension}`),
)

interface ReferenceSurface {
  label: string
  type: 'file' | 'dir'
  path: string
}

interface ReferenceSources {
  startup: Pick<StartUp, 'APP_ROOT' | 'CORE_ROOT' | 'ENGINE_DIR' | 'WORKSPACE_ROOT'>
  workspaces: Pick<Workspaces, 'assertAllowedPath' | 'resolveMappedPath'>
  entries: ReturnType<typeof createEntries>
  mapPath: string
}

/** Answers where a path is mentioned, before anybody moves it. */
export function createReferenceSearch({ startup, workspaces, entries, mapPath }: ReferenceSources) {
  const surfaces = referenceSurfaces(startup, mapPath)

  return async function searchReferences(targetPath: string): Promise<ReferenceSearchResult> {
    const target = workspaces.assertAllowedPath(workspaces.resolveMappedPath(targetPath) ?? '')
    const terms = referenceTerms(target, startup)
    const rows: ReferenceRow[] = []
    const scanned = new Set<string>()
    const yieldToEventLoop = createEventLoopYield()

    for (const surface of surfaces) {
      if (rows.length >= MAX_ROWS) break
      await eachTextFile(surface, async (path) => {
        // A file listed by itself may also lie in a folder that is scanned later.
        if (rows.length >= MAX_ROWS || scanned.has(path)) return
        scanned.add(path)
        const content = await readTextFile(path)
        for (const { line, match, preview } of findMentions(content, terms)) {
          if (rows.length >= MAX_ROWS) break
          const rel = entries.displayRel(path)
          rows.push({ surface: surface.label, path, rel, line, match, preview })
        }
        await yieldToEventLoop()
      })
    }
    return {
      target: await entries.reader().safeEntry(target),
      terms,
      surfaces: surfaces.map((surface) => surface.label),
      rows,
      isCut: rows.length >= MAX_ROWS,
    }
  }
}

function referenceSurfaces(
  { APP_ROOT, CORE_ROOT, ENGINE_DIR }: ReferenceSources['startup'],
  mapPath: string,
): ReferenceSurface[] {
  const inCore = (path: string) => join(CORE_ROOT, path)
  const automations = firstExisting(inCore('orrelin-mind/AUTOMATIONS.md'), inCore('AUTOMATIONS.md'))
  const registry = firstExisting(
    inCore('orrelin-mind/canon/projects/orrelin-os-kelvo/registry.json'),
    inCore('kelvo/registry.json'),
  )
  const graph = firstExisting(join(ENGINE_DIR, 'graph.ts'), join(ENGINE_DIR, 'graph.js'))
  return [
    { label: 'workspace map', type: 'file', path: mapPath },
    { label: 'automations', type: 'file', path: automations },
    { label: 'registry', type: 'file', path: registry },
    { label: 'scripts', type: 'dir', path: inCore('scripts') },
    { label: 'agent prompts', type: 'dir', path: inCore('agents/prompts') },
    { label: 'handoffs', type: 'dir', path: inCore('orrelin-mind/handoffs') },
    { label: 'reports', type: 'dir', path: inCore('orrelin-mind/archive/reports') },
    { label: 'Orrelin OS source', type: 'dir', path: join(APP_ROOT, 'src') },
    { label: 'Kelvo graph', type: 'file', path: graph },
  ]
}

/** The texts by which the path may be mentioned; the longest one names a match. */
function referenceTerms(
  target: string,
  { CORE_ROOT, WORKSPACE_ROOT }: Pick<StartUp, 'CORE_ROOT' | 'WORKSPACE_ROOT'>,
): string[] {
  // Where the Core is reached through a link, files mention it by the link's path.
  const known = createCoreNaming(CORE_ROOT)(target)
  const terms = [
    target,
    known,
    withSlashes(relative(WORKSPACE_ROOT, known)),
    isInside(known, CORE_ROOT) ? withSlashes(relative(CORE_ROOT, known)) : '',
    basename(target),
  ]
  return [...new Set(terms.filter((term) => term !== ''))].sort((a, b) => b.length - a.length)
}

function findMentions(
  content: string,
  terms: string[],
): Pick<ReferenceRow, 'line' | 'match' | 'preview'>[] {
  // Most files mention nothing, and splitting them into lines is what costs.
  if (!terms.some((term) => content.includes(term))) return []
  return content.split(/\r?\n/).flatMap((text, index) => {
    const match = terms.find((term) => text.includes(term))
    if (match === undefined) return []
    return [{ line: index + 1, match, preview: redact(text.trim()).slice(0, MAX_PREVIEW) }]
  })
}

async function eachTextFile(
  { type, path }: ReferenceSurface,
  visit: (file: string) => Promise<void>,
): Promise<void> {
  if (!existsSync(path)) return
  const visitText = async (file: string) => {
    if (!TEXT_EXTENSIONS.has(extname(file).toLowerCase())) return
    if ((safeStat(file)?.size ?? Number.POSITIVE_INFINITY) <= MAX_FILE_BYTES) await visit(file)
  }
  if (type === 'file') await visitText(path)
  else await walk(path, FOLDER_DEPTH, visitText)
}

/** Binary and unreadable files mention nothing. */
async function readTextFile(file: string): Promise<string> {
  try {
    const content = (await readRegularFile(file)).toString('utf8')
    return content.includes('\0') ? '' : content
  } catch {
    return ''
  }
}
