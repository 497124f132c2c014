/*
 * Opens files in Cursor or their default app, shows them in the desktop's file manager and hands
 * web addresses to the browser. Paths first pass the check of the workspaces, and addresses must
 * be http or https. Whatever is started goes through one shared queue, which bounds how many run
 * at once. A file that can run code is opened in its default app only after the operator agrees.
 */
import { existsSync, type Stats } from 'node:fs'
import { basename, extname } from 'node:path'
import type { HostWindow } from '../../host/api.ts'
import { pathIsGone } from '../../shared/failure.ts'
import type { DeclinedPath, OpenedPath, OpenedUrl } from '../../shared/files/types.ts'
import { boundedText } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { App } from '../application/app.ts'
import { execFile } from '../application/programs/processes.ts'
import { createQueue } from '../application/queue.ts'
import { safeStat } from '../application/storage/files.ts'
import type { Workspaces } from '../workspaces/index.ts'
import type { LogAction } from './log-action.ts'

const CURSOR_BIN = '/Applications/Cursor.app/Contents/Resources/app/bin/cursor'
/**
 * Limits one run of the launcher to 15 seconds. One that hangs would otherwise keep its place in
 * the queue.
 */
const EDITOR_TIMEOUT_MS = 15_000
const MAX_ADDRESS = 20_000
/** Each starts a program, which holds this process up. */
const MOST_OPENING = 8

/** Opening one of these runs what is in it, or opens what it points at. */
const RUNNING_EXTENSIONS = new Set(
  'command tool terminal app scpt applescript workflow webloc inetloc fileloc url desktop jar'.split(
    ' ',
  ),
)
/**
 * Adds to the list above on Windows and does not replace it.
 */
const RUNNING_ON_WINDOWS = new Set(
  'bat cmd com cpl exe hta js jse lnk msc msi ps1 reg scr vbe vbs wsf wsh'.split(' '),
)

/**
 * Goes by the name first: an extension from the common list counts on every platform, whatever the
 * mode. Windows then has only its own list to add. Elsewhere a file without an extension counts if
 * it may be executed.
 */
export function opensToExecutable(
  path: string,
  status: Pick<Stats, 'isFile' | 'mode'> | null,
  platform = process.platform,
): boolean {
  if (!status) return false
  // "notes.WEBLOC" gives "webloc". A name without an extension gives an empty string, and so does
  // one like ".profile".
  const extension = extname(path).slice(1).toLowerCase()
  if (RUNNING_EXTENSIONS.has(extension)) return true
  if (platform === 'win32') return RUNNING_ON_WINDOWS.has(extension)
  // 0o111 covers the execute bits of owner, group and others. Folders usually have them too, hence
  // the test for a file.
  return extension === '' && status.isFile() && (status.mode & 0o111) !== 0
}

interface OpenSources {
  app: Pick<App, 'host' | 'startup'>
  workspaces: Pick<Workspaces, 'assertAllowedPath'>
  logAction: LogAction
  run?: typeof execFile
}

/** Hands files and addresses to the desktop. */
export function createOpeners({ app, workspaces, logAction, run = execFile }: OpenSources) {
  const queue = createQueue(MOST_OPENING)

  // The check of the workspaces comes before the look at the disk, and the path that it returns is
  // used from there on.
  function existingPath(targetPath: string): string {
    const path = workspaces.assertAllowedPath(targetPath)
    if (!existsSync(path)) throw pathIsGone()
    return path
  }

  async function confirmOpening(path: string, parent: HostWindow | null): Promise<boolean> {
    const computer = process.platform === 'darwin' ? 'Mac' : 'computer'
    const choice = await app.host.showMessageBox({
      type: 'warning',
      title: 'Open file',
      message: `"${visibleSigns(basename(path))}" can run code when opened.`,
      detail: `This file is in a connected folder and could execute programs on your ${computer}. Only open it if you trust where it came from.`,
      buttons: ['Cancel', 'Open Anyway'],
      defaultIndex: 0,
      cancelIndex: 0,
      parent,
    })
    // Cancel is button 0, the default and also the answer when the box is closed, so only a
    // deliberate choice opens the file.
    return choice === 1
  }

  return {
    async openInCursor(targetPath: string): Promise<OpenedPath> {
      const path = existingPath(targetPath)
      const launcher = existsSync(CURSOR_BIN) ? CURSOR_BIN : 'cursor'
      const { ok, exitCode, stdout, stderr } = await queue(() =>
        run(launcher, [path], { cwd: app.startup.CORE_ROOT, timeout: EDITOR_TIMEOUT_MS }),
      )
      // A failed run comes back as a result, so it is logged with its exit code before the error
      // is thrown.
      logAction({
        event: ok ? 'cursor.opened' : 'cursor.open_failed',
        label: 'Open external editor',
        command: `${launcher} ${path}`,
        exitStatus: exitCode,
      })
      if (!ok) throw new Error(stderr || stdout || 'Cursor open failed')
      return { ok: true, path }
    },

    async openDefaultApp(
      targetPath: string,
      window: HostWindow | null,
    ): Promise<OpenedPath | DeclinedPath> {
      const path = existingPath(targetPath)
      // The question is awaited outside the queue, so a box left open takes none of its places.
      if (opensToExecutable(path, safeStat(path)) && !(await confirmOpening(path, window))) {
        return { ok: false, path, cancelled: true }
      }
      const log = (event: string, exitStatus: number) =>
        logAction({ event, label: 'Open in default app', command: `open ${path}`, exitStatus })
      try {
        await queue(() => app.host.openPath(path))
      } catch (error) {
        // The failure is logged and passed on, so the caller does not take the file for opened.
        log('file.open_failed', 1)
        throw error
      }
      log('file.opened', 0)
      return { ok: true, path }
    },

    async openExternalUrl(targetUrl: string): Promise<OpenedUrl> {
      // The length is checked before parsing. From here on the parsed form is used, so the address
      // that is checked, opened, logged and answered is the same.
      const { href: url, protocol } = new URL(
        boundedText(targetUrl, MAX_ADDRESS, 'The address').trim(),
      )
      if (protocol !== 'http:' && protocol !== 'https:') {
        throw new Error('Only http(s) URLs can be opened externally')
      }
      await queue(() => app.host.openUrl(url))
      logAction({ event: 'url.opened', label: 'Open external URL', command: `open ${url}` })
      return { ok: true, url }
    },

    // Showing a file does not run it, so nothing is asked here.
    async revealPath(targetPath: string): Promise<void> {
      const path = workspaces.assertAllowedPath(targetPath)
      await queue(() => app.host.revealPath(path))
    },
  }
}
