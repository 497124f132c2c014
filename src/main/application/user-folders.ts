import { cpSync, existsSync, lstatSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

const FORMER_FOLDER_NAME = 'kelvo-os-workbench'

/** Where this platform keeps the data of a user's applications. */
export function applicationDataFolder(): string {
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

/** Copied beside its place and renamed: a start killed half-way must not pass for a finished copy. */
function copyFormerFolder(former: string, folder: string): void {
  const stage = `${folder}.copying`
  try {
    rmSync(stage, { recursive: true, force: true })
    mkdirSync(dirname(folder), { recursive: true })
    cpSync(former, stage, {
      recursive: true,
      filter: (source) => {
        const kind = lstatSync(source)
        return kind.isFile() || kind.isDirectory() || kind.isSymbolicLink()
      },
    })
    renameSync(stage, folder)
  } catch (error) {
    console.error(`[orrelin-os] The former data folder was not copied: ${String(error)}`)
  }
}
