import { basename, dirname, resolve } from 'node:path'
import type { Page } from '../../host/api.ts'
import type { DropResult } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { App } from '../application/app.ts'
import { envelope } from '../application/handlers.ts'
import { createQueue } from '../application/queue.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { dropPaths } from './file-drop-ops.ts'
import { commonFolder } from './watch-routes.ts'

interface DropSources {
  app: Pick<App, 'host' | 'sendToAllWindows' | 'windowFromEvent'>
  workspaces: Pick<Workspaces, 'allowedRoots' | 'itemMoved'>
  /** Paths of files with unsaved edits in a folder, or of the file itself. */
  unsavedIn: (path: string) => Promise<string[]>
  noteChange: (folder: string) => void
}

export function createDrops({ app, workspaces, unsavedIn, noteChange }: DropSources) {
  // One question at a time: a second drop waits until the first is settled.
  const queue = createQueue()

  return (page: Page, sources: string[], destination: string): Promise<DropResult> =>
    envelope(
      () =>
        queue(async () => {
          const results = await dropPaths(sources, destination, {
            roots: workspaces.allowedRoots(),
            mayEnter: (source) => app.host.wasDropped(source),
            confirmOverwrite: (target) => confirmOverwrite(app, page, target),
            moveToTrash: app.host.trashItem,
            unsavedIn,
            onMoved: workspaces.itemMoved,
          })
          if (results.some(({ status }) => status === 'moved' || status === 'copied')) {
            // A move also changes the folder it came from.
            const folder = results
              .filter(({ status }) => status === 'moved')
              .reduce((common, { src }) => commonFolder(common, dirname(resolve(src))), destination)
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
  return choice === 0
}
