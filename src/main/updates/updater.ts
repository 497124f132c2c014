import type { UpdateSettings, UpdateStatus } from '../../shared/updates/types.ts'
import { type Clock, systemClock } from '../application/clock.ts'
import type { StateFiles } from '../application/lifetime/state-files.ts'
import type { UpdateClient, UpdaterLogger } from './update-client.ts'
import { findUninstalledUpdate, isTranslocated, type UpdateFeed } from './update-start.ts'
import {
  initialUpdateStatus,
  nextUpdateStatus,
  noticeFor,
  TRANSLOCATION_MSG,
  type UpdateEvent,
  type UpdateNotice,
} from './update-state.ts'

const FIRST_UPDATE_CHECK_MS = 45_000
const UPDATE_CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000
const INSTALL_WATCHDOG_MS = 15_000

export interface UpdaterOptions {
  /** Null where the platform has none: the app then says so instead of updating. */
  client: UpdateClient | null
  feed: UpdateFeed | null
  isPackaged: boolean
  isStaging: boolean
  /** No notices and no checks of the app's own accord. */
  silent: boolean
  currentVersion: string
  appPaths: string[]
  pendingFolder: string
  state: Pick<StateFiles, 'readUpdateSettings' | 'writeUpdateSettings'>
  logger: UpdaterLogger
  publish: (status: UpdateStatus) => void
  showNotice: (notice: UpdateNotice) => void
  /** Ends the process at once, yet leaves no child behind. */
  exitNow: () => void
  platform?: NodeJS.Platform
  clock?: Clock
}

export type Updater = ReturnType<typeof createUpdater>

export function createUpdater(options: UpdaterOptions) {
  const { client, feed, logger, state, platform = process.platform, clock = systemClock } = options
  let status = initialUpdateStatus(options.currentVersion, state.readUpdateSettings())
  let cancelNextCheck = () => {}
  let disarmWatchdog = () => {}

  const copy = (): UpdateStatus => ({ ...status, settings: { ...status.settings } })
  /** The update client, or null where updates aren't supported or set up. */
  const usableClient = () => (status.supported && status.configured ? client : null)

  function apply(event: UpdateEvent): UpdateStatus {
    // An install that failed leaves a healthy app, which must not be ended.
    if (event.type === 'failed' && event.ofInstall) disarmWatchdog()
    status = nextUpdateStatus(status, event)
    const notice = options.silent ? null : noticeFor(event, status)
    if (notice) {
      status = nextUpdateStatus(status, { type: 'noticeShown', ...notice })
      options.showNotice(notice)
    }
    options.publish(copy())
    return copy()
  }

  function configureClient({ autoDownload, installOnQuit }: UpdateSettings): void {
    client?.configure({
      autoDownload,
      installOnQuit,
      allowPrerelease: options.isStaging,
      ...(feed?.url ? { feedUrl: feed.url } : {}),
    })
  }

  function listen(source: UpdateClient): void {
    const now = () => new Date(clock.now()).toISOString()
    source.on('checking', () => apply({ type: 'checking' }))
    source.on('available', (release) => apply({ type: 'available', release }))
    source.on('notAvailable', () => apply({ type: 'notAvailable', at: now() }))
    source.on('progress', () => apply({ type: 'progress' }))
    source.on('downloaded', (release) => apply({ type: 'downloaded', release }))
    source.on('error', (error) => {
      // The client doesn't say what failed. A check or a download may still run beside an install.
      const ofInstall = !status.checking && !status.downloading
      apply({ type: 'failed', error, ofInstall })
    })
  }

  function scheduleChecks(delay = FIRST_UPDATE_CHECK_MS): void {
    cancelNextCheck()
    if (options.silent || !usableClient() || !status.settings.autoCheck) return
    let cancelled = false
    const cancelTimer = clock.after(delay, async () => {
      await checkForUpdates()
      if (!cancelled) scheduleChecks(UPDATE_CHECK_INTERVAL_MS)
    })
    cancelNextCheck = () => {
      cancelled = true
      cancelTimer()
    }
  }

  async function ask(work: () => Promise<unknown>): Promise<UpdateStatus> {
    try {
      await work()
      return copy()
    } catch (error) {
      return apply({ type: 'failed', error })
    }
  }

  async function checkForUpdates(): Promise<UpdateStatus> {
    const source = usableClient()
    if (!source) return copy()
    apply({ type: 'checkRequested', at: new Date(clock.now()).toISOString() })
    return ask(() => source.check())
  }

  /** Installs the staged update. An app that stays open then is ended: some installers wait for ever. */
  function quitAndInstallWithWatchdog(context: string): void {
    disarmWatchdog = clock.after(INSTALL_WATCHDOG_MS, () => {
      logger.error(
        `Still running 15 s after the install request (${context}); exiting now so that the staged install can finish.`,
      )
      options.exitNow()
    })
    // Set first: the client closes all windows, and quitting must then know why.
    status = nextUpdateStatus(status, { type: 'installRequested' })
    try {
      client?.quitAndInstall()
    } catch (error) {
      logger.error(`The install request failed (${context}):`, error)
      apply({ type: 'failed', error, ofInstall: true })
    }
  }

  return {
    status: copy,

    /** Called once, before the first window. */
    start(): void {
      status = {
        ...status,
        supported:
          client !== null && options.isPackaged && (platform === 'darwin' || platform === 'win32'),
        configured: feed !== null,
        feedUrl: feed?.url ?? null,
      }
      if (!client || !status.supported) {
        status.error = client
          ? 'Updates run in packaged macOS and Windows builds only.'
          : 'This build has no update client, so Orrelin OS can’t update itself.'
        return
      }
      if (!feed) {
        status.error =
          'No update feed configured. Set ORRELIN_OS_UPDATE_URL or build with a publish feed.'
        return
      }
      client.logTo(logger)
      configureClient(status.settings)
      const left = findUninstalledUpdate(options.pendingFolder, options.currentVersion)
      if (left) {
        logger.warn(
          `Pending update survived a restart without installing: ${left} (running ${options.currentVersion})`,
        )
        status.error = `The last update downloaded but did not install (${left}). Use Settings → App Updates → Restart to install, or reinstall from the DMG.`
      }
      if (isTranslocated(...options.appPaths)) {
        status.translocated = true
        status.error = TRANSLOCATION_MSG
        logger.warn('App is translocated; updates cannot install. execPath:', options.appPaths[0])
      }
      listen(client)
      scheduleChecks()
    },

    checkForUpdates,

    async downloadUpdate(): Promise<UpdateStatus> {
      const source = usableClient()
      if (!source || !status.updateAvailable) return copy()
      apply({ type: 'downloadRequested' })
      return ask(() => source.download())
    },

    installUpdate(): UpdateStatus {
      if (status.translocated) return apply({ type: 'refused', message: TRANSLOCATION_MSG })
      if (status.downloaded && client && !status.installing) {
        logger.info(`Installing version ${status.version ?? 'unknown'} at the operator's request`)
        quitAndInstallWithWatchdog('installUpdate')
      }
      return copy()
    },

    /** For macOS, where the app outlives its last window and can be replaced then. */
    installStagedUpdate(): void {
      const { downloaded, settings, translocated, installing } = status
      if (!client || !downloaded || !settings.installOnQuit || translocated || installing) return
      logger.info('Applying staged update on window-all-closed')
      quitAndInstallWithWatchdog('window-all-closed')
    },

    /** Throws when the settings can't be stored; the running ones stay then. */
    setUpdateSettings(patch: unknown): UpdateStatus {
      const settings = state.writeUpdateSettings(patch)
      if (usableClient()) configureClient(settings)
      const changed = apply({ type: 'settingsChanged', settings })
      scheduleChecks()
      return changed
    },
  }
}
