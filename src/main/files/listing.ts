import { existsSync, statSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { pathIsGone } from '../../shared/failure.ts'
import {
  FOLDER_NODE,
  FOLDER_SEARCH_HITS,
  ROOT_FILES_LISTED,
  SEARCH_HITS,
} from '../../shared/files/limits.ts'
import type {
  FileEntry,
  MappedEntry,
  RootFileEntry,
  WorkspaceMapNode,
} from '../../shared/files/types.ts'
import { text } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { isFolder, safeStat } from '../application/storage/files.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { createEventLoopYield } from './event-loop-yield.ts'
import type { createEntries, EntryReader } from './file-entries.ts'
import type { SearchNames } from './search-names.ts'
import { walk } from './walk-files.ts'
import { WORKSPACE_NODE } from './workspace-map.ts'

const MAX_ENTRIES_PER_FOLDER = 240
/** For the explorer's first level, which should be whole, though a page can't take a million entries. */
const MAX_TOP_ENTRIES = 2000
const MAX_DEPTH = 4
/** Enough for a million files. */
const SEARCH_MS = 10_000
/** How long to wait for git's answer: longer than a single git may run. */
const GIT_MS = 5000
const NOTHING_SO_FAR = `Nothing found in ${SEARCH_MS / 1000} seconds, which was too short to look everywhere. Search in a smaller folder.`

/** The folders of the Core that may be browsed as a whole. */
export const FILE_ROOTS = ['orrelin-mind', 'clients', 'agents', 'scripts', 'skills', 'security']

const ROOT_NODE_ACTIONS = [
  'Open selected file in workbench',
  'Reveal selected entry in Finder',
  'Start terminal rooted at this folder',
]

interface ListingSources {
  startup: Pick<StartUp, 'CORE_ROOT' | 'TESSELLAR_ROOT'>
  workspaces: Pick<
    Workspaces,
    'assertAllowedPath' | 'assertInsideAllowedRoots' | 'findWorkspace' | 'userWorkspaceRoots'
  >
  entries: ReturnType<typeof createEntries>
  nodeMappedPaths: (nodeId: string) => Promise<string[]>
  searchNames: SearchNames
}

export function createListing({
  startup,
  workspaces,
  entries,
  nodeMappedPaths,
  searchNames,
}: ListingSources) {
  /** False for a single file that the operating system had the app open: its folder stays closed. */
  function isInsideRoots(target: string): boolean {
    try {
      workspaces.assertInsideAllowedRoots(target)
      return true
    } catch {
      return false
    }
  }

  /** What the display path of everything in the folder begins with. */
  function wayInto(folder: string): string {
    const way = entries.displayRel(folder)
    return way === '' || way === '.' ? '' : `${way}/`
  }

  async function searchedRoots(nodeId: string): Promise<string[]> {
    const mapped = (await nodeMappedPaths(nodeId)).filter(isFolder)
    if (mapped.length > 0) return mapped
    return [startup.CORE_ROOT, startup.TESSELLAR_ROOT].filter((root) => existsSync(root))
  }

  return {
    /** The start folder first, then every folder followed directly by what it holds. */
    async listDirectory(targetPath: string | null, maxDepth: unknown): Promise<FileEntry[]> {
      if (!targetPath) throw new Error('No workspace path selected')
      const target = workspaces.assertAllowedPath(targetPath)
      if (!existsSync(target)) throw pathIsGone()
      const reader = entries.reader()
      if (!isInsideRoots(target)) return [await reader.safeEntry(target)]

      const start = statSync(target).isDirectory() ? target : dirname(target)
      const listed: FileEntry[] = []
      await listFolder(start, 0, depthLimit(maxDepth), reader, listed)
      return listed
    },

    /** Searches below a node's folders, or below any folder that is given as `folder:<path>`. */
    async searchWorkspace(words: string, nodeId: string): Promise<FileEntry[]> {
      const query = words.trim()
      if (!query) return []
      const folder = nodeId.startsWith(FOLDER_NODE)
        ? workspaces.assertAllowedPath(nodeId.slice(FOLDER_NODE.length))
        : null
      if (folder !== null && !isFolder(folder)) throw pathIsGone()
      const roots = folder === null ? await searchedRoots(nodeId) : [folder]
      const connected = workspaces.userWorkspaceRoots().map(({ path }) => path)
      const starts = roots.map((root) => {
        const path = workspaces.assertAllowedPath(root)
        // Leaves out the path of a connected or chosen folder: a match in it would find all its files.
        const isOwnWorld = folder !== null || connected.includes(root)
        return { path, way: isOwnWorld ? '' : wayInto(path) }
      })
      const limits = {
        hits: folder === null ? SEARCH_HITS : FOLDER_SEARCH_HITS,
        milliseconds: SEARCH_MS,
      }
      const { entries: found, isCut } = await searchNames(starts, query, limits)
      if (!isCut) return found
      const [first, ...others] = found
      if (!first) throw new Error(NOTHING_SO_FAR)
      return [{ ...first, isCut }, ...others]
    },

    /** The newest files of one of the Core's own folders. */
    async browseRoot(rootKey: string): Promise<RootFileEntry[]> {
      if (!FILE_ROOTS.includes(rootKey)) throw new Error('Unknown file root')
      // Waits for git, since the newest files would mostly be those that programs write and git ignores.
      const reader = entries.reader(GIT_MS)
      const files: RootFileEntry[] = []
      await walk(join(startup.CORE_ROOT, rootKey), 2, async (path) => {
        if (await reader.isIgnored(path)) return
        const status = safeStat(path)
        files.push({
          path,
          rel: visibleSigns(relative(startup.CORE_ROOT, path)),
          name: visibleSigns(basename(path)),
          updatedMs: status?.mtimeMs ?? 0,
          size: status?.size ?? 0,
        })
      })
      return files.sort(newestFirst).slice(0, ROOT_FILES_LISTED)
    },

    /** A connected folder as a node of its own. */
    async getWorkspaceRootNode(id: string): Promise<WorkspaceMapNode | null> {
      const workspace = workspaces.findWorkspace(id)
      if (!workspace?.path) return null
      const { name, path: root, state } = workspace
      const reader = entries.reader()
      const yieldToEventLoop = createEventLoopYield()
      const mapped: MappedEntry[] = []
      // A link in the place of a missing folder can lead anywhere.
      const isThere = state !== 'missing'
      const { first, unlisted } = isThere
        ? await reader.firstChildren(root, MAX_TOP_ENTRIES)
        : { first: [], unlisted: 0 }
      for (const child of first) {
        await yieldToEventLoop()
        mapped.push({
          ...(await reader.safeEntry(join(root, child.name), 1)),
          mapped: child.name,
          why: `${visibleSigns(child.name)} is at the top of ${name}.`,
        })
      }
      mapped.sort(newestFirst)
      return {
        id: WORKSPACE_NODE + workspace.id,
        label: name,
        summary: `Top-level contents of ${visibleSigns(root)}.`,
        folders: mapped.filter((entry) => entry.type === 'directory'),
        files: mapped.filter((entry) => entry.type === 'file'),
        workflows: [],
        logs: [],
        prompts: [],
        safeActions: [...ROOT_NODE_ACTIONS],
        ...(unlisted > 0 && { unlisted }),
      }
    },
  }
}

async function listFolder(
  folder: string,
  level: number,
  limit: number,
  reader: EntryReader,
  listed: FileEntry[],
  yieldToEventLoop = createEventLoopYield(),
): Promise<void> {
  const entry = await reader.safeEntry(folder, level)
  listed.push(entry)
  if (level >= limit) return
  const { first, unlisted } = await reader.firstChildren(folder, MAX_ENTRIES_PER_FOLDER)
  if (unlisted > 0) entry.unlisted = unlisted
  for (const child of first) {
    await yieldToEventLoop()
    const path = join(folder, child.name)
    if (child.isDirectory()) {
      await listFolder(path, level + 1, limit, reader, listed, yieldToEventLoop)
    } else if (child.isFile()) {
      listed.push(await reader.safeEntry(path, level + 1))
    }
  }
}

/** Two levels when none is given. */
function depthLimit(maxDepth: unknown): number {
  return Math.min(MAX_DEPTH, Math.max(0, Number(text(maxDepth)) || 2))
}

function newestFirst(a: { updatedMs: number }, b: { updatedMs: number }): number {
  return b.updatedMs - a.updatedMs
}
