import type { Dirent } from 'node:fs'
import { basename, join, relative } from 'node:path'
import type { FileEntry } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { safeStat } from '../application/storage/files.ts'
import { folderEntries, keepFirst } from '../application/storage/folder-entries.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import { createEventLoopYield } from './event-loop-yield.ts'
import type { GitDecorations } from './git-decorations.ts'
import { createCoreNaming, withSlashes } from './workspace-paths.ts'

export const SKIPPED_NAMES = new Set([
  '.git',
  'node_modules',
  '.next',
  '.vercel',
  'dist',
  'web-build',
])

/** Build clutter that no listing, search or watcher looks at. */
export function shouldSkipEntry(name: string): boolean {
  return SKIPPED_NAMES.has(name)
}

export type EntryReader = ReturnType<ReturnType<typeof createEntries>['reader']>

export function createEntries(
  { CORE_ROOT, WORKSPACE_ROOT }: Pick<StartUp, 'CORE_ROOT' | 'WORKSPACE_ROOT'>,
  git: Pick<GitDecorations, 'reader'>,
  connectedFolders: () => readonly string[],
) {
  const knownPath = createCoreNaming(CORE_ROOT)
  const workspaceRel = (path: string) =>
    visibleSigns(withSlashes(relative(WORKSPACE_ROOT, knownPath(path)))) || '.'
  /** The path as the operator reads it. */
  const displayRel = (path: string) => {
    const known = knownPath(path)
    return isInside(known, CORE_ROOT)
      ? visibleSigns(withSlashes(relative(CORE_ROOT, known)))
      : workspaceRel(path)
  }

  function undecoratedEntry(path: string, depth: number): FileEntry {
    const status = safeStat(path)
    const fromWorkspace = workspaceRel(path)
    return {
      path,
      rel: displayRel(path),
      workspaceRel: fromWorkspace,
      name: visibleSigns(basename(path)) || fromWorkspace,
      type: status?.isDirectory() ? 'directory' : 'file',
      depth,
      updatedMs: status?.mtimeMs ?? 0,
      size: status?.isFile() ? status.size : 0,
      exists: status !== null,
    }
  }

  /**
   * One reader a request: all of its entries show the same state of their repositories. `patience` is
   * how many milliseconds the request waits for that.
   */
  function reader(patience?: number) {
    const { decoration, isHidden } = git.reader(connectedFolders(), patience)

    /** The entries of a folder that listings show, in the order of the file system. */
    async function* visibleChildren(folder: string): AsyncGenerator<Dirent> {
      const yieldToEventLoop = createEventLoopYield()
      for (const child of folderEntries(folder)) {
        await yieldToEventLoop()
        if (shouldSkipEntry(child.name)) continue
        const hidden = isHidden(join(folder, child.name), child.isDirectory())
        if (!(hidden instanceof Promise ? await hidden : hidden)) yield child
      }
    }

    return {
      isHidden,
      visibleChildren,
      /** Folders first, then by name. */
      async firstChildren(folder: string, limit: number) {
        const children = keepFirst(limit, foldersFirst)
        for await (const child of visibleChildren(folder)) children.add(child)
        return children.result()
      },
      async safeEntry(path: string, depth = 0): Promise<FileEntry> {
        const entry = undecoratedEntry(path, depth)
        const { status } = await decoration(path, entry.type === 'directory')
        if (status) entry.gitStatus = status
        return entry
      },
      async isIgnored(file: string): Promise<boolean> {
        return (await decoration(file, false)).ignored
      },
    }
  }

  return { displayRel, workspaceRel, reader }
}

/** Many times faster than `localeCompare`, with the same order. */
export const byText = new Intl.Collator().compare

function foldersFirst(a: Dirent, b: Dirent): number {
  return Number(b.isDirectory()) - Number(a.isDirectory()) || byText(a.name, b.name)
}
