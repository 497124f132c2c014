import { accessSync, constants, type Dirent, existsSync, lstatSync } from 'node:fs'
import { join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { NotInitialized } from '../../shared/workspaces/types.ts'
import { createQueue } from '../application/queue.ts'
import { folderEntries, keepFirst } from '../application/storage/folder-entries.ts'
import { readGit } from '../git/index.ts'
import {
  LAYER_DIR,
  type LayerFolder,
  locateLayer,
  readRecordInside,
  writeJsonInside,
} from './layer-folder.ts'

const MAP_SKIP = new Set([
  '.git',
  'node_modules',
  '.next',
  '.vercel',
  'dist',
  'build',
  'out',
  'web-build',
  '.DS_Store',
])
const GIT_TIMEOUT_MS = 1500
/** Few programs of the app run at once: this leaves room for the gits that other screens need. */
const queue = createQueue(8)
/** Nobody reads a longer map, and every change would write it anew. */
const MAX_ENTRIES = 2000

interface GitSummary {
  branch: string
  lastCommit: { hash: string; ts: number | null; subject: string }
}

interface MappedFolder {
  name: string
  kind: 'orrelin-layer' | 'git-repo' | 'folder'
  updatedMs?: number
  git?: GitSummary
}

interface MappedFile {
  name: string
  size: number
  updatedMs: number
}

/**
 * Describes the workspace's top level for the agents working in it. The file is written only when
 * its content changed, so that neither watchers nor the repository see a change for nothing.
 */
export async function syncWorkspaceMap(
  rootPath: string,
): Promise<{ ok: true; file: string; entries: number; changed: boolean } | NotInitialized> {
  const layer = locateLayer(rootPath)
  if (!existsSync(layer.manifestPath)) return { ok: false, reason: 'not-initialized' }
  const file = join(layer.path, 'workspace-map.json')
  const { entries, files, unlisted } = await readTopLevel(layer)
  const map = {
    schemaVersion: 1,
    root: layer.root,
    entries,
    files,
    ...(unlisted > 0 && { unlisted }),
  }
  const stored = readRecordInside(layer.root, file)
  const changed = JSON.stringify(map) !== JSON.stringify(contentOf(stored))
  if (changed) {
    writeJsonInside(layer.root, file, { ...map, generatedAt: new Date().toISOString() })
  }
  return { ok: true, file, entries: entries.length, changed }
}

async function readTopLevel(layer: LayerFolder) {
  const entries: MappedFolder[] = []
  const files: MappedFile[] = []
  // An unreadable folder must not pass for an empty one.
  accessSync(layer.root, constants.R_OK)
  const listed = keepFirst<Dirent>(
    MAX_ENTRIES,
    (a, b) => Number(b.isDirectory()) - Number(a.isDirectory()) || compareText(a.name, b.name),
  )
  for (const entry of folderEntries(layer.root)) if (!MAP_SKIP.has(entry.name)) listed.add(entry)
  const { first, unlisted } = listed.result()
  const folders: Promise<MappedFolder | null>[] = []
  for (const entry of first) {
    if (entry.name === LAYER_DIR) {
      // Without a time, since writing the map would change it.
      entries.push({ name: LAYER_DIR, kind: 'orrelin-layer' })
    } else if (entry.isDirectory()) {
      folders.push(queue(() => describeFolder(layer.root, entry)))
    } else if (entry.isFile()) {
      const status = lstatSync(join(layer.root, entry.name), { throwIfNoEntry: false })
      if (!status) continue
      files.push({ name: entry.name, size: status.size, updatedMs: Math.round(status.mtimeMs) })
    }
  }
  for (const folder of await Promise.all(folders)) if (folder) entries.push(folder)
  return { entries: entries.sort(newestFirst), files: files.sort(newestFirst), unlisted }
}

async function describeFolder(root: string, { name }: Dirent): Promise<MappedFolder | null> {
  const path = join(root, name)
  const status = lstatSync(path, { throwIfNoEntry: false })
  if (!status) return null
  const updatedMs = Math.round(status.mtimeMs)
  const git = await gitSummary(path)
  return git ? { name, kind: 'git-repo', updatedMs, git } : { name, kind: 'folder', updatedMs }
}

/** Null for a folder that is no repository or has no commit yet. */
async function gitSummary(folder: string): Promise<GitSummary | null> {
  if (!existsSync(join(folder, '.git'))) return null
  const options = { timeout: GIT_TIMEOUT_MS }
  const head = await readGit(folder, ['rev-parse', '--abbrev-ref', 'HEAD'], options)
  if (!head.ok) return null
  const log = await readGit(folder, ['log', '-1', '--format=%h%x09%ct%x09%s'], options)
  if (!log.ok) return null
  const [hash = '', seconds, ...subject] = log.stdout.trim().split('\t')
  return {
    branch: head.stdout.trim(),
    lastCommit: {
      hash,
      ts: Number(seconds) * 1000 || null,
      subject: subject.join('\t').slice(0, 140),
    },
  }
}

function contentOf(stored: Record<string, unknown> | null) {
  if (!stored) return null
  const { generatedAt: _, ...content } = stored
  return content
}

function newestFirst(
  a: { name: string; updatedMs?: number },
  b: { name: string; updatedMs?: number },
): number {
  return (b.updatedMs ?? 0) - (a.updatedMs ?? 0) || a.name.localeCompare(b.name)
}
