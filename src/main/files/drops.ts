/*
 * Carries out drops for a page: dropPaths decides about each source, while the code here supplies
 * the copying, the question about replacing and the messages. Drops pass through a queue one by
 * one, so a single variable is enough to hold the copy under way, through which it can be stopped.
 * During a long copy the page hears of its progress, and after a change all windows are told which
 * folder to look at again.
 */
import { basename, dirname, resolve } from 'node:path'
import type { Page } from '../../host/api.ts'
import type { DropProgress, DropResult } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { App } from '../application/app.ts'
import { envelope } from '../application/handlers.ts'
import { sendTo } from '../application/lifetime/windows.ts'
import { createQueue } from '../application/queue.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { dropPaths } from './file-drop-ops.ts'
import { type CopyState, type copyTree, createCopyState, type Stamps } from './tree-copies.ts'
import { commonFolder } from './watch-routes.ts'

interface DropSources {
  app: Pick<App, 'host' | 'sendToAllWindows' | 'windowFromEvent'>
  workspaces: Pick<Workspaces, 'allowedRoots' | 'itemMoved'>
  /** Paths of files with unsaved edits in a folder, or of the file itself. */
  unsavedIn: (path: string) => Promise<string[]>
  noteChange: (folder: string) => void
  copyWork: CopyWork
}

/** Copies dropped items, and removes what was moved: outside tests, in a thread of its own. */
export interface CopyWork {
  /**
   * Null means that the copy was stopped. Otherwise the stamps are what removeCopied needs after a
   * move.
   */
  copyTree: (...copy: Parameters<typeof copyTree>) => Promise<Stamps | null>
  /**
   * On false the source counts as not taken, and the drop is reported as copied, not moved.
   */
  removeCopied: (copied: Stamps) => Promise<boolean>
}

/** Also the time before the first progress is shown: most copies are done sooner. */
const PROGRESS_EVERY_MS = 500

export function createDrops(parts: DropSources) {
  const { app, workspaces, unsavedIn, noteChange, copyWork } = parts
  // One question at a time: a second drop waits until the first is settled.
  const queue = createQueue()
  // Null between copies, when a stop does nothing.
  let copying: CopyState | null = null

  /** Copies an item, and tells the page how far it is. */
  async function copyTold(page: Page, source: string, copy: string, isMove: boolean) {
    const state = createCopyState()
    copying = state
    const tell = (progress: DropProgress | null) => sendTo(page, 'kelvo:dropProgress', progress)
    let isTold = false
    const telling = setInterval(() => {
      isTold = true
      tell({ name: visibleSigns(basename(source)), copied: state.copied() })
    }, PROGRESS_EVERY_MS)
    try {
      return await copyWork.copyTree(source, copy, isMove, state.shared)
    } finally {
      // Also runs when the copy fails or is stopped, or else the timer would go on telling.
      clearInterval(telling)
      copying = null
      // Null ends the progress on the page. A copy that was done before the first tick has shown
      // nothing, so nothing is sent.
      if (isTold) tell(null)
    }
  }

  const drop = (page: Page, sources: string[], destination: string): Promise<DropResult> =>
    envelope(
      () =>
        queue(async () => {
          const results = await dropPaths(sources, destination, {
            copies: {
              copyTree: (...copy) => copyTold(page, ...copy),
              removeCopied: copyWork.removeCopied,
            },
            roots: workspaces.allowedRoots(),
            // Outside sources get in only if the host knows them as dropped. Being named by the
            // page is not enough.
            mayEnter: (source) => app.host.wasDropped(source),
            confirmOverwrite: (target) => confirmOverwrite(app, page, target),
            moveToTrash: app.host.trashItem,
            unsavedIn,
            onMoved: workspaces.itemMoved,
          })
          // Some sources may fail while others succeed, so each result counts. If all were skipped
          // or failed, no change is told.
          if (results.some(({ status }) => status === 'moved' || status === 'copied')) {
            // A move also changes the folder it came from.
            const folder = results
              .filter(({ status }) => status === 'moved')
              .reduce((common, { src }) => commonFolder(common, dirname(resolve(src))), destination)
            // A move from /w/from to /w/to gives /w, which covers both folders. With copies alone
            // it is the destination, since their sources did not change.
            noteChange(folder)
            app.sendToAllWindows('kelvo:workspaceFilesChanged', {
              root: destination,
              path: destination,
              rel: '',
              folder,
              eventType: 'rename',
              generatedAt: new Date().toISOString(),
            })
          }
          return { ok: true as const, results }
        }),
      { results: [] },
    )

  return { drop, stopCopying: () => copying?.stop() }
}

async function confirmOverwrite(
  app: Pick<App, 'host' | 'windowFromEvent'>,
  page: Page,
  target: string,
): Promise<boolean> {
  const choice = await app.host.showMessageBox({
    type: 'warning',
    title: 'Replace item',
    message: `"${visibleSigns(basename(target))}" already exists here.`,
    detail: 'What you replace goes to the trash.',
    buttons: ['Replace', 'Skip'],
    defaultIndex: 1,
    cancelIndex: 1,
    parent: app.windowFromEvent(page),
  })
  // Skip is the default and also the answer when the box is closed, so nothing is replaced by
  // accident.
  return choice === 0
}
