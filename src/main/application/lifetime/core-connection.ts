import { isUtf8 } from 'node:buffer'
import { access } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type {
  CoreChoice,
  CoreConnectionStatus,
} from '../../../shared/application/core-connection.ts'
import { errorMessage } from '../../../shared/values.ts'
import type { App } from '../app.ts'
import { agentRegistry, looksLikeCore } from '../core/resolve-core.ts'
import type { Handlers } from '../handlers.ts'
import { readText, writeFileAtomically } from '../storage/files.ts'
import { readRegularFileSync } from '../storage/regular-files.ts'
import { parseEnv } from './load-env.ts'
import type { StartUp } from './startup.ts'

type CoreChannel = 'kelvo:getCoreConnection' | 'kelvo:chooseCoreRoot' | 'kelvo:relaunchApp'

/** A new Core holds from the next start on: nothing is rewired while the app runs. */
export function coreConnectionHandlers(
  { startup, host, windowFromEvent }: Pick<App, 'startup' | 'host' | 'windowFromEvent'>,
  requestRelaunch: (environment: NodeJS.ProcessEnv) => void,
): Handlers<CoreChannel> {
  const isCoreThere = createLookout()
  return {
    'kelvo:getCoreConnection': () => coreConnectionStatus(startup, isCoreThere),
    'kelvo:chooseCoreRoot': async (page) => {
      const [folder] = await host.pickFolder({
        title: 'Connect a Orrelin Core',
        confirmLabel: 'Connect Core',
        parent: windowFromEvent(page),
      })
      return folder ? chooseCore(folder, startup) : { ok: false, canceled: true }
    },
    'kelvo:relaunchApp': () => {
      // `ORRELIN_CORE` names the running Core in this process: inherited, it would outrank the new one.
      requestRelaunch({ ...startup.ORIGINAL_ENVIRONMENT })
      return { ok: true }
    },
  }
}

async function coreConnectionStatus(
  startup: StartUp,
  isCoreThere: (coreRoot: string) => Promise<boolean>,
): Promise<CoreConnectionStatus> {
  const { CORE_ROOT, CORE_SOURCE } = startup
  const chosen = chosenCore(startup)
  const [isHere, isChosenThere] = await Promise.all([
    isCoreThere(CORE_ROOT),
    chosen !== null && isCoreThere(chosen),
  ])
  const isAwaited = CORE_SOURCE === 'local-fallback' && !isChosenThere
  return {
    ok: true,
    coreRoot: CORE_ROOT,
    source: CORE_SOURCE,
    connected: CORE_SOURCE !== 'local' && CORE_SOURCE !== 'local-fallback',
    warning: startup.CORE_RESOLUTION_WARNING,
    missingRoot: isHere ? (isAwaited ? chosen : null) : CORE_ROOT,
    nextRoot: isChosenThere && chosen !== CORE_ROOT ? chosen : null,
  }
}

/** The Core that the operator has named, as the next start will find it; null for none. */
function chosenCore({ ORIGINAL_ENVIRONMENT, APP_ROOT, USER_DATA }: StartUp): string | null {
  const [own, operators] = [APP_ROOT, USER_DATA].map((folder) =>
    parseEnv(readText(join(folder, '.env')) ?? ''),
  )
  const { ORRELIN_CORE } = { ...operators, ...own, ...ORIGINAL_ENVIRONMENT }
  return ORRELIN_CORE ? resolve(ORRELIN_CORE) : null
}

const LOOK_PATIENCE_MS = 3000

/** A disk that doesn't answer counts as away, and is asked again only once it has answered. */
function createLookout(): (coreRoot: string) => Promise<boolean> {
  const looks = new Map<string, Promise<boolean>>()
  return (coreRoot) => {
    const look =
      looks.get(coreRoot) ??
      access(agentRegistry(coreRoot))
        .then(
          () => true,
          () => false,
        )
        .finally(() => looks.delete(coreRoot))
    looks.set(coreRoot, look)
    return Promise.race([look, wait(LOOK_PATIENCE_MS, false, { ref: false })])
  }
}

function chooseCore(folder: string, startup: StartUp): CoreChoice {
  if (!looksLikeCore(folder)) {
    return {
      ok: false,
      error: 'That folder is not a Orrelin Core — it has no agents/registry.json.',
    }
  }
  const needsRestart = resolve(folder) !== startup.CORE_ROOT
  const obstacle = needsRestart ? whatOutranksChoice(startup) : null
  if (obstacle) return { ok: false, error: obstacle }
  try {
    writeUserDataEnvVar(startup.USER_DATA, 'ORRELIN_CORE', folder)
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
  return { ok: true, coreRoot: folder, needsRestart }
}

/** The choice is kept in the `.env` file of the user-data folder, whose variables count last. */
function whatOutranksChoice({ ORIGINAL_ENVIRONMENT, APP_ROOT }: StartUp): string | null {
  if (ORIGINAL_ENVIRONMENT.ORRELIN_CORE !== undefined) {
    return 'Orrelin OS was started with ORRELIN_CORE set, which outranks any Core chosen here. Start it without that variable, then choose again.'
  }
  const file = join(APP_ROOT, '.env')
  return parseEnv(readText(file) ?? '').ORRELIN_CORE === undefined
    ? null
    : `ORRELIN_CORE is set in ${file}, which outranks any Core chosen here. Remove that line, then choose again.`
}

/**
 * Replaces one variable in the `.env` file of the user-data folder. The file may hold keys and
 * addresses found nowhere else, so it is changed only when it could be read, and as a whole.
 */
export function writeUserDataEnvVar(userDataFolder: string, key: string, value: string): void {
  const file = join(userDataFolder, '.env')
  const kept = readIfPresent(file)
    .split('\n')
    .filter((line) => line.trim() !== '' && !line.trim().startsWith(`${key}=`))
  const line = `${key}=${value}`
  if (parseEnv(line)[key] !== value) {
    throw new Error(
      `This folder's path can't be kept in ${file}: it begins or ends with a blank, is wholly in quotes or holds a line break. Rename the folder and try again.`,
    )
  }
  writeFileAtomically(file, `${[...kept, line].join('\n')}\n`, 0o600)
}

function readIfPresent(file: string): string {
  let bytes: Buffer
  try {
    bytes = readRegularFileSync(file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return ''
    throw error
  }
  if (!isUtf8(bytes)) throw new Error(`${file} isn't UTF-8 text, and changing it would damage it.`)
  return bytes.toString('utf8')
}
