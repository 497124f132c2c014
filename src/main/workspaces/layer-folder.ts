import { existsSync, statSync } from 'node:fs'
import { basename, join, relative, resolve, sep } from 'node:path'
import { parseRecord } from '../../shared/values.ts'
import { LAYER_OUTSIDE } from '../../shared/workspaces/types.ts'
import {
  detachFromHardLinks,
  ensureDir,
  readText,
  writeFileAtomicallyNoFollow,
  writeFileIfMissing,
} from '../application/storage/files.ts'
import { withPlainFailure } from '../application/storage/plain-failure.ts'
import { findLink, isInside, isInsideReal } from './path-boundary.ts'

/** The hidden folder at a workspace's root that holds everything the app keeps for it. */
export const LAYER_DIR = '.orrelin'

export interface LayerFolder {
  root: string
  path: string
  manifestPath: string
}

/** Fails for a root that is missing or no folder, and for a layer that leads out of it. */
export function locateLayer(rootPath: string): LayerFolder {
  const root = resolve(rootPath)
  if (!existsSync(root)) throw new Error('Workspace folder does not exist')
  if (!statSync(root).isDirectory()) throw new Error('Workspace path is not a directory')
  const path = join(root, LAYER_DIR)
  if (!isInsideReal(path, root)) throw new Error(LAYER_OUTSIDE)
  return { root, path, manifestPath: join(path, 'workspace.json') }
}

/**
 * The link by which a path in the layer leads elsewhere. The layer itself may be a link to another place
 * in the root: its files keep their names there.
 */
export function findLayerLink(root: string, path: string): string | null {
  const layer = join(root, LAYER_DIR)
  return isInside(path, layer) ? findLink(layer, path) : null
}

/**
 * Whether an access lands where the path says. A cloned folder may bring links to other files in it:
 * what is written through them could run as a program, or replace the only copy of a text.
 */
export function isInPlace(root: string, path: string): boolean {
  return isInsideReal(path, root) && findLayerLink(root, path) === null
}

/**
 * Links may lie anywhere below the layer, so each path is judged by itself right before it is read
 * or written. Answers the path.
 */
export function requireInPlace(root: string, path: string): string {
  const link = findLayerLink(root, path)
  if (link) {
    throw new Error(
      `${relPath(root, link)} is a link to another place. Put the file or folder itself there to use it.`,
    )
  }
  if (!isInsideReal(path, root)) throw new Error(LAYER_OUTSIDE)
  return path
}

/** Like `requireInPlace`, before a file is written: parts it from its other hard links too. */
export function requireOwnFile(root: string, path: string): string {
  detachFromHardLinks(requireInPlace(root, path))
  return path
}

/** Null unless the manifest is a readable record. */
export function readManifest(layer: LayerFolder): Record<string, unknown> | null {
  return readRecordInside(layer.root, layer.manifestPath)
}

export function readRecordInside(root: string, path: string): Record<string, unknown> | null {
  return isInPlace(root, path) ? parseRecord(readText(path) ?? '') : null
}

/** People read and compare the layer's files too, so they end with a line feed. */
export function writeJsonInside(root: string, path: string, value: unknown): void {
  withPlainFailure(relPath(root, path), () => {
    ensureDir(requireOwnFile(root, path))
    writeFileAtomicallyNoFollow(path, `${JSON.stringify(value, null, 2)}\n`)
  })
}

/** What already lies at the path belongs to the operator, even a link. */
export function writeIfMissing(root: string, path: string, content: string): void {
  if (!isInPlace(root, path)) return
  withPlainFailure(relPath(root, path), () => writeFileIfMissing(path, content))
}

export function relPath(from: string, to: string): string {
  return relative(from, to).split(sep).join('/')
}

export function safeSlug(value: string): string {
  return value
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
}

export function workspaceName(root: string): string {
  return basename(root) || 'Orrelin Workspace'
}
