import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { isFolder } from './files.ts'

const FORMER_FOLDER_NAME = 'kelvo-os-workbench'

/** Where this platform keeps the data of a user's applications. */
function applicationDataFolder(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') {
    return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  }
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

export function logFolder(appName: string, userDataFolder: string): string {
  return process.platform === 'darwin'
    ? join(homedir(), 'Library', 'Logs', appName)
    : join(userDataFolder, 'logs')
}

/** Holds the operator's keys and tokens, for other programs too. It needn't be there yet. */
export function credentialsFolder(environment = process.env): string {
  const folder = join(homedir(), '.orrelin-creds')
  const former = join(homedir(), '.tamblor-creds')
  return (
    environment.ORRELIN_CREDS_DIR ||
    environment.TAMBLOR_CREDS_DIR ||
    (!existsSync(folder) && existsSync(former) ? former : folder)
  )
}

/**
 * The explicit folder, else one named after the app. That one starts as a copy of the former
 * folder when only the former exists.
 */
export function settleUserDataFolder(
  appName: string,
  explicitFolder: string | undefined,
  applicationData = applicationDataFolder(),
): string {
  if (explicitFolder) return resolve(explicitFolder)
  const folder = join(applicationData, appName)
  const former = join(applicationData, FORMER_FOLDER_NAME)
  if (!existsSync(folder) && existsSync(former)) copyFormerFolder(former, folder)
  return folder
}

/** Throws when the app could not keep anything there. */
export function requireWritableFolder(folder: string): void {
  makeFolder(folder)
  accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK)
}

/** Node's recursive `mkdir` never returns where the system denies a folder as "not found". */
function makeFolder(folder: string): void {
  if (isFolder(folder)) return
  const parent = dirname(folder)
  if (parent !== folder) makeFolder(parent)
  mkdirSync(folder)
}

/** Copied beside its place and renamed: a start killed half-way must not pass for a finished copy. */
function copyFormerFolder(former: string, folder: string): void {
  const stage = `${folder}.copying`
  attempt(former, () => {
    rmSync(stage, { recursive: true, force: true })
    mkdirSync(dirname(folder), { recursive: true })
    copyFolder(former, stage)
    renameSync(stage, folder)
  })
}

/** Leaves out what can't be read, and sockets and pipes. */
function copyFolder(source: string, destination: string): void {
  // The copy always lets its owner write, or the files could not go in.
  mkdirSync(destination, { mode: statSync(source).mode | 0o700 })
  for (const entry of readdirSync(source, { withFileTypes: true })) {
    const from = join(source, entry.name)
    const to = join(destination, entry.name)
    attempt(from, () => {
      if (entry.isDirectory()) copyFolder(from, to)
      else if (entry.isSymbolicLink()) symlinkSync(readlinkSync(from), to)
      else if (entry.isFile()) copyFileSync(from, to)
    })
  }
}

function attempt(path: string, copy: () => void): void {
  try {
    copy()
  } catch (error) {
    console.error(`[orrelin-os] Not copied from the former data folder: ${path} (${String(error)})`)
  }
}
