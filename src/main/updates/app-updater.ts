import { join } from 'node:path'
import type { App } from '../application/app.ts'
import type { StateFiles } from '../application/lifetime/state-files.ts'
import type { UpdateClient } from './update-client.ts'
import { chooseFeed, PENDING_UPDATES_FOLDER } from './update-start.ts'
import { createUpdater, type Updater } from './updater.ts'
import { createUpdaterLogger } from './updater-log.ts'

interface AppUpdaterOptions {
  /** Null until the platform's installer brings one. */
  client: UpdateClient | null
  state: StateFiles
  openWindow: () => unknown
  exitNow: () => void
}

/** The updater with this app's folders, windows and notices. */
export function createAppUpdater(
  app: App,
  { client, state, openWindow, exitNow }: AppUpdaterOptions,
): Updater {
  const { startup, host } = app
  return createUpdater({
    client,
    state,
    exitNow,
    feed: chooseFeed(startup.IS_PACKAGED, join(startup.APP_ROOT, 'resources')),
    isPackaged: startup.IS_PACKAGED,
    isStaging: startup.IS_STAGING,
    silent: startup.QA_SILENT,
    currentVersion: startup.APP_VERSION,
    appPaths: [process.execPath, startup.APP_ROOT],
    pendingFolder: PENDING_UPDATES_FOLDER,
    logger: createUpdaterLogger(join(startup.LOG_FOLDER, 'updater.log')),
    publish: (status) => app.sendToAllWindows('kelvo:updateStatusChanged', status),
    showNotice({ title, body }) {
      const onClick = () => {
        const window = app.firstWindow()
        if (!window) return void openWindow()
        window.show()
        window.focus()
      }
      host.showNotice({ title, body, onClick })
    },
  })
}

/** Warns that updates can't install. Nobody waits for the answer: the app works all the same. */
export async function warnOfTranslocation(app: App, updater: Updater): Promise<void> {
  if (!updater.status().translocated || app.startup.QA_SILENT) return
  try {
    await app.host.showMessageBox({
      type: 'warning',
      title: 'Move Orrelin OS to Applications',
      message: 'Orrelin OS is running from a temporary location, so updates can’t install.',
      detail:
        'In Finder, drag Orrelin OS into your Applications folder (replacing the existing copy), then reopen it. After that, updates will install normally.',
      buttons: ['OK'],
      parent: app.firstWindow(),
    })
  } catch {
    // The Settings page says the same.
  }
}

/** Called when a newer version was started: it has ended, since two apps can't share their data. */
export async function warnOfNewerVersion(app: App): Promise<void> {
  const name = app.startup.APP_DISPLAY_NAME
  try {
    await app.host.showMessageBox({
      type: 'info',
      title: 'Newer version',
      message: `This is an older version of ${name}.`,
      detail: 'Quit it first, then start the newer one again.',
      buttons: ['OK'],
      parent: app.firstWindow(),
    })
  } catch {
    // The newer version has said the same as it ended.
  }
}
