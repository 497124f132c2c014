import { dirname, sep } from 'node:path'
import type { GitStatus } from '../../shared/files/types.ts'
import type { GitStatusRecord } from '../git/output.ts'

export interface GitStatuses {
  /** Absolute paths; what lies below an ignored folder isn't listed. */
  ignored: Set<string>
  /** By absolute path; a folder that git reports as one record is in here too. */
  entries: Map<string, GitStatus>
  /** The strongest status of anything below a folder. */
  folders: Map<string, GitStatus>
}

/** Null for an unchanged file. */
function classifyGitStatus(code: string): GitStatus | null {
  if (code.trim() === '') return null
  if (code === '??') return 'untracked'
  if (code.includes('U')) return 'conflicted'
  if (code.includes('A')) return 'added'
  if (code.includes('R')) return 'renamed'
  if (code.includes('D')) return 'deleted'
  return 'modified'
}

const STRENGTH: Record<GitStatus, number> = {
  conflicted: 6,
  added: 5,
  renamed: 4,
  modified: 3,
  untracked: 2,
  deleted: 1,
}

function strongerGitStatus(current: GitStatus | undefined, next: GitStatus): GitStatus {
  return current && STRENGTH[current] >= STRENGTH[next] ? current : next
}

/**
 * Names are compared in one Unicode form: macOS keeps an accent apart from its letter or joined to
 * it, as a program wrote it, while git always joins them.
 */
export function comparablePath(path: string): string {
  return path.normalize()
}

export function collectGitStatuses(folder: string, records: GitStatusRecord[]): GitStatuses {
  const root = comparablePath(folder)
  const ignored = new Set<string>()
  const entries = new Map<string, GitStatus>()
  const folders = new Map<string, GitStatus>()
  for (const { code, path } of records) {
    const entry = root + sep + comparablePath(nativePath(path))
    if (code === '!!') {
      ignored.add(entry)
      continue
    }
    const status = classifyGitStatus(code)
    if (!status) continue
    entries.set(entry, status)
    for (const folder of foldersAbove(entry, root)) {
      const stronger = strongerGitStatus(folders.get(folder), status)
      // Whatever is above holds a status at least as strong already.
      if (stronger === folders.get(folder)) break
      folders.set(folder, stronger)
    }
  }
  return { ignored, entries, folders }
}

/** Git's names are plain already; resolving tens of thousands of them would hold up the process. */
function nativePath(name: string): string {
  const path = name.endsWith('/') ? name.slice(0, -1) : name
  return sep === '/' ? path : path.replaceAll('/', sep)
}

/** From the parent of `entry` up to and including `root`. */
export function* foldersAbove(entry: string, root: string): Generator<string> {
  const rootPrefix = root.endsWith(sep) ? root : root + sep
  let folder = entry
  while (folder.startsWith(rootPrefix)) {
    folder = dirname(folder)
    yield folder
  }
}
