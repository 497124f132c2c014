import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { readFolder } from '../application/storage/files.ts'

export interface UpdateFeed {
  /** Null for the feed that was packaged with the app. */
  url: string | null
}

/**
 * A packaged app never takes a feed from the environment: `.env` files load into it, and whoever
 * can write one must not choose what gets installed.
 */
export function chooseFeed(
  isPackaged: boolean,
  resourcesFolder: string,
  environmentUrl = process.env.ORRELIN_OS_UPDATE_URL,
): UpdateFeed | null {
  const url = environmentUrl?.trim() ?? ''
  if (!isPackaged && /^https:\/\//i.test(url)) return { url }
  return existsSync(join(resourcesFolder, 'app-update.yml')) ? { url: null } : null
}

/** Where the client on macOS keeps what it has downloaded. */
export const PENDING_UPDATES_FOLDER = join(
  homedir(),
  'Library',
  'Caches',
  'orrelin-os-updater',
  'pending',
)

/** A release that was downloaded, outlived a restart and is still newer than what runs. */
export function findUninstalledUpdate(folder: string, runningVersion: string): string | null {
  const isNewer = ({ name }: { name: string }) => {
    const version = /\d+\.\d+\.\d+/.exec(name)?.[0]
    return version !== undefined && compareVersions(version, runningVersion) > 0
  }
  return readFolder(folder).find(isNewer)?.name ?? null
}

function compareVersions(left: string, right: string): number {
  const numbers = (version: string) => version.split('.').map((part) => Number(part) || 0)
  const others = numbers(right)
  for (const [index, part] of numbers(left).entries()) {
    const difference = part - (others[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

/** macOS runs an app that was never moved out of its download from a read-only copy. */
export function isTranslocated(...paths: string[]): boolean {
  return paths.some((path) => path.includes('/AppTranslocation/'))
}
