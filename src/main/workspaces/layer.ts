import { type Dirent, existsSync, lstatSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { record } from '../../shared/values.ts'
import type {
  LayerOnboarding,
  NotInitialized,
  WorkspaceLayerStatus,
} from '../../shared/workspaces/types.ts'
import { isFolder, readFolder, readText } from '../application/storage/files.ts'
import { splitLines } from '../application/storage/json-lines.ts'
import { damagedCopy, setAside } from '../application/storage/set-aside.ts'
import { syncRuntimeAdapters } from './adapters.ts'
import { appendNotification } from './feed.ts'
import { syncWorkspaceMap } from './folder-map.ts'
import {
  buildManifest,
  GUIDELINES,
  LAYER_FOLDERS,
  readmeText,
  SCHEMA_VERSION,
  SEED_FILES,
} from './layer-contents.ts'
import {
  findLayerLink,
  isInPlace,
  LAYER_DIR,
  type LayerFolder,
  locateLayer,
  readManifest,
  relPath,
  writeIfMissing,
  writeJsonInside,
} from './layer-folder.ts'

const FILE_KEYS = [
  'workspace.json',
  'README.md',
  'guidelines.md',
  ...SEED_FILES.map(([key]) => key),
]

/** Created later than the layer itself, so they never count as missing. */
const LATER_FILES = [
  'approvals',
  'notes/notes.jsonl',
  'notifications/resolutions.jsonl',
  'workspace-map.json',
]

/** Made for agents and people to read, who may put links to documents of their own in their place. */
const MAY_BE_LINKS = ['README.md', 'guidelines.md', 'memory/cards']

/** How long callers wait for the folder map. Git may take longer, and none of them reads the map. */
const MAP_WAIT_MS = 1000
/** By root: the maps that are still being made. */
const mapping = new Map<string, Promise<void>>()

/**
 * Creates the workspace's layer, or completes one that is there: missing folders and files come
 * back, and nothing that the operator may have edited is overwritten.
 */
export async function initWorkspace(
  rootPath: string,
  options: { name?: string } = {},
): Promise<WorkspaceLayerStatus> {
  const layer = locateLayer(rootPath)
  for (const [key] of LAYER_FOLDERS) {
    const folder = join(layer.path, key)
    if (isInPlace(layer.root, folder)) mkdirSync(folder, { recursive: true })
  }
  const existing = readManifest(layer)
  // A link is moved itself, not what it leads to.
  if (!existing && lstatSync(layer.manifestPath, { throwIfNoEntry: false })) {
    setAside(layer.manifestPath)
  }
  const manifest = buildManifest(layer.root, existing, options.name)
  writeJsonInside(layer.root, layer.manifestPath, manifest)
  const files = [
    ['README.md', readmeText(manifest.name)],
    ['guidelines.md', GUIDELINES],
  ] as const
  for (const [key, content] of [...files, ...SEED_FILES]) {
    writeIfMissing(layer.root, join(layer.path, key), content)
  }
  if (!existing) {
    appendNotification(layer.root, {
      title: 'Workspace connected to Orrelin',
      body: 'Local-first .orrelin layer created — tasks, boardroom, notifications, memory, and skills live here.',
      source: 'system',
    })
  }
  await refreshLayer(layer.root)
  return getStatus(layer.root)
}

/**
 * Brings the agents' links and blocks and the folder map in step with the workspace. A failure of
 * either never stands in the way of the layer itself.
 */
export async function refreshLayer(root: string): Promise<void> {
  try {
    syncRuntimeAdapters(root)
  } catch (error) {
    console.error(`[workspaces] The agent adapters were not updated: ${String(error)}`)
  }
  if (!mapping.has(root)) mapping.set(root, refreshMap(root))
  await Promise.race([mapping.get(root), wait(MAP_WAIT_MS, undefined, { ref: false })])
}

async function refreshMap(root: string): Promise<void> {
  try {
    await syncWorkspaceMap(root)
  } catch (error) {
    console.error(`[workspaces] The folder map was not updated: ${String(error)}`)
  } finally {
    mapping.delete(root)
  }
}

/** Changes nothing. */
export function getStatus(rootPath: string): WorkspaceLayerStatus {
  const layer = locateLayer(rootPath)
  const manifest = readManifest(layer)
  const schemaVersion = typeof manifest?.schemaVersion === 'number' ? manifest.schemaVersion : null
  const place = (key: string) => {
    const path = join(layer.path, key)
    return { key, path, rel: relPath(layer.root, path) }
  }
  const directories = LAYER_FOLDERS.map(([key, label]) => {
    const { path, rel } = place(key)
    return { key, label, path, rel, exists: isFolder(path) }
  })
  const files = FILE_KEYS.map((key) => {
    const file = place(key)
    return { ...file, exists: existsSync(file.path) }
  })
  const links = findLinks(layer)
  return {
    ok: true,
    initialized: schemaVersion === SCHEMA_VERSION,
    schemaVersion,
    root: layer.root,
    layerPath: layer.path,
    rel: LAYER_DIR,
    manifestPath: layer.manifestPath,
    manifest,
    damagedFile:
      !manifest && isInPlace(layer.root, layer.manifestPath) && existsSync(layer.manifestPath)
        ? layer.manifestPath
        : damagedCopy(layer.manifestPath),
    directories,
    files,
    counts: {
      tasks: countRows(layer, 'tasks/tasks.jsonl'),
      events: countRows(layer, 'tasks/events.jsonl'),
      boardroom: countRows(layer, 'boardroom/feed.jsonl'),
      decisions: countRows(layer, 'boardroom/decisions.jsonl'),
      notifications: countRows(layer, 'notifications/feed.jsonl'),
    },
    ...(links.length > 0 && { links }),
    missing: [...directories, ...files].filter((item) => !item.exists).map((item) => item.rel),
  }
}

/** Records what the operator said in the first run. An empty answer keeps the earlier one. */
export function mergeOnboardingAnswers(
  rootPath: string,
  answers: unknown,
): { ok: true; onboarding: LayerOnboarding } | NotInitialized {
  const layer = locateLayer(rootPath)
  const manifest = readManifest(layer)
  if (!manifest) return { ok: false, reason: 'not-initialized' }
  const current = record(manifest.onboarding) as Partial<LayerOnboarding>
  const given = record(answers)
  const onboarding: LayerOnboarding = {
    focus: oneLine(given.focus) ?? current.focus ?? null,
    firstTask: oneLine(given.firstTask) ?? current.firstTask ?? null,
    name: oneLine(given.name) ?? current.name ?? null,
    completedAt: current.completedAt ?? null,
  }
  const updatedAt = new Date().toISOString()
  writeJsonInside(layer.root, layer.manifestPath, { ...manifest, onboarding, updatedAt })
  return { ok: true, onboarding }
}

function oneLine(value: unknown): string | null {
  if (typeof value !== 'string') return null
  return (
    value
      .replace(/[\r\n]+/g, ' ')
      .trim()
      .slice(0, 200) || null
  )
}

/** Per folder: a layer from elsewhere may hold any number of entries, and each takes a while. */
const MOST_LOOKED_AT = 500

/** Links in the place of what the app keeps in the layer, relative to the root. */
function findLinks(layer: LayerFolder): string[] {
  const below = (folder: string, isWanted: (entry: Dirent) => boolean) =>
    findLayerLink(layer.root, join(layer.path, folder))
      ? []
      : readFolder(join(layer.path, folder))
          .filter(isWanted)
          .slice(0, MOST_LOOKED_AT)
          .map(({ name }) => `${folder}/${name}`)
  const isLink = (entry: Dirent) => entry.isSymbolicLink()
  const places = [
    ...LAYER_FOLDERS.map(([key]) => key),
    ...FILE_KEYS,
    ...LATER_FILES,
    ...below('automations', isLink),
    ...below('agents', () => true)
      .map((agent) => `${agent}/skills`)
      .flatMap((skills) => [skills, ...below(skills, isLink)]),
  ]
  const links = places.flatMap((key) => {
    const link = findLayerLink(layer.root, join(layer.path, key))
    return link && !(MAY_BE_LINKS.includes(key) && existsSync(link)) ? link : []
  })
  return [...new Set(links)].map((link) => relPath(layer.root, link))
}

function countRows(layer: LayerFolder, key: string): number {
  const file = join(layer.path, key)
  const text = isInPlace(layer.root, file) ? readText(file) : null
  return splitLines(text ?? '').length
}
