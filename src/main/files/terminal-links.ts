import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { TerminalLinkResolution } from '../../shared/files/types.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { isPathTooLong } from '../workspaces/path-boundary.ts'
import type { createEntries } from './file-entries.ts'

// biome-ignore lint/suspicious/noControlCharactersInRegex: colour sequences begin with one.
const COLOUR_SEQUENCE = /\u001b\[[\d;]*m/g
const WEB_ADDRESS = /^https?:\/\//i
/** `./notes.md` and `../notes.md`, but not `.notes`. */
const FROM_HERE = /^\.\.?(?:[\\/]|$)/
/** Sign-in addresses are the longest that are clicked. */
const MAX_LINK = 20_000

/** Terminals print paths and addresses in brackets, quotes and sentences. */
export function cleanTerminalLinkText(text: string): string {
  let cleaned = text.replace(COLOUR_SEQUENCE, '').trim()
  while (/^["'`<([{]/.test(cleaned)) cleaned = cleaned.slice(1).trim()
  while (/[>"'`.,;)\]}]$/.test(cleaned)) cleaned = cleaned.slice(0, -1).trim()
  return cleaned
}

export function stripTerminalLineSuffix(text: string): {
  path: string
  line: number | null
  column: number | null
} {
  const match = WEB_ADDRESS.test(text) ? null : /^(.+?):(\d+)(?::(\d+))?$/s.exec(text)
  if (!match) return { path: text, line: null, column: null }
  return { path: match[1]!, line: Number(match[2]) || null, column: Number(match[3]) || null }
}

interface LinkSources {
  startup: Pick<StartUp, 'CORE_ROOT' | 'WORKSPACE_ROOT'>
  workspaces: Pick<Workspaces, 'assertAllowedPath' | 'resolveMappedPath'>
  entries: ReturnType<typeof createEntries>
  homeFolder?: string
}

export function createTerminalLinks({
  startup: { CORE_ROOT, WORKSPACE_ROOT },
  workspaces,
  entries,
  homeFolder = homedir(),
}: LinkSources) {
  function terminalPathCandidates(path: string, cwd: string): string[] {
    if (!path) return []
    if (/^file:\/\//i.test(path)) return fileUrlPath(path)
    if (path.startsWith('~/')) return [join(homeFolder, path.slice(2))]
    if (isAbsolute(path)) return [resolve(path)]
    const here = isPathTooLong(cwd) ? '' : cwd
    if (here && FROM_HERE.test(path)) return [resolve(here, path)]
    const folders = [here, CORE_ROOT, WORKSPACE_ROOT].filter(Boolean)
    const mapped = workspaces.resolveMappedPath(path)
    return [
      ...new Set([...(mapped ? [mapped] : []), ...folders.map((folder) => resolve(folder, path))]),
    ]
  }

  function allowedPath(candidate: string): string | null {
    try {
      const path = workspaces.assertAllowedPath(candidate)
      return existsSync(path) ? path : null
    } catch {
      return null
    }
  }

  return async function resolveTerminalLink(
    linkText: string,
    cwd: string,
  ): Promise<TerminalLinkResolution> {
    if (linkText.length > MAX_LINK) return { ok: false, kind: 'none', error: 'Link too long' }
    const text = cleanTerminalLinkText(linkText)
    if (!text) return { ok: false, kind: 'none', error: 'Empty link' }
    if (WEB_ADDRESS.test(text)) return { ok: true, kind: 'url', url: new URL(text).href, text }

    const { path: pathText, line, column } = stripTerminalLineSuffix(text)
    for (const candidate of terminalPathCandidates(pathText, cwd)) {
      const path = allowedPath(candidate)
      if (!path) continue
      const entry = await entries.reader().safeEntry(path)
      const kind = entry.type
      return { ok: true, kind, text, path, rel: entry.rel, name: entry.name, entry, line, column }
    }
    return {
      ok: false,
      kind: 'none',
      text,
      error: 'No matching file in connected workspaces',
    }
  }
}

function fileUrlPath(url: string): string[] {
  try {
    return [resolve(fileURLToPath(url))]
  } catch {
    return []
  }
}
