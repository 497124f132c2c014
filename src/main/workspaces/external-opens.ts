import { basename } from 'node:path'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { ExternalOpenItem } from '../../shared/workspaces/types.ts'
import { safeStat } from '../application/storage/files.ts'
import type { PathGuard } from './path-guard.ts'

const MAX_PENDING = 50

/**
 * Paths that the operating system asked the app to open. They wait here, since the request may
 * come before there is a window; a page takes them once it can show them.
 */
export function createExternalOpens(guard: Pick<PathGuard, 'assertAllowedPath'>) {
  let pending: string[] = []
  return {
    add(path: string): void {
      pending = [...pending, path].slice(-MAX_PENDING)
    },
    take(): ExternalOpenItem[] {
      const taken = pending
      pending = []
      return taken.map(describe)
    },
  }

  function describe(queued: string): ExternalOpenItem {
    const name = visibleSigns(basename(queued) || queued)
    let path: string
    try {
      path = guard.assertAllowedPath(queued)
    } catch {
      return { path: queued, name, type: 'file', allowed: false, exists: false }
    }
    const status = safeStat(path)
    const type = status?.isDirectory() ? 'directory' : 'file'
    return { path, name, type, allowed: true, exists: status !== null }
  }
}
