import { mkdirSync, renameSync, symlinkSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { MessageBoxOptions, Page } from '../../host/api.ts'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import type { App } from '../application/app.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createWorkspaces } from '../workspaces/index.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import type { TreeCopies } from './file-drop-ops.ts'
import { createEntries } from './file-entries.ts'
import { createGitDecorations } from './git-decorations.ts'
import { createFiles } from './index.ts'
import { createNameSearch } from './search-names.ts'
import * as treeCopies from './tree-copies.ts'
import { connectedPaths } from './workspace-paths.ts'

export const PAGE = {} as Page

/** Copies items in the test's own thread. */
export const COPIES: TreeCopies = {
  copyTree: (...copy) => treeCopies.copyTree(...copy, treeCopies.createCopyState().shared),
  removeCopied: treeCopies.removeCopied,
}

/**
 * For tests: the file services over a Core, `outside` the approved roots and a stand-in for the
 * desktop that notes what it is asked.
 */
export function createTestDesk(
  coreFiles: Record<string, string> = {},
  { isCoreLinked = false, gitPatience = 60_000 } = {},
) {
  const base = temporaryFolder()
  const core = join(base, 'core')
  const outside = join(base, 'outside')
  const coreFolder = isCoreLinked ? join(base, 'elsewhere') : core
  const trash = join(base, 'trash')
  for (const folder of [coreFolder, outside, trash, join(base, 'data')]) mkdirSync(folder)
  if (isCoreLinked) symlinkSync(coreFolder, core)
  writeFiles(core, coreFiles)

  const asked: MessageBoxOptions[] = []
  const opened: string[] = []
  const log: Partial<CommandLogRow>[] = []
  const pushed: { channel: string; payload: unknown }[] = []
  const dropped = new Set<string>()
  const unsaved = new Set<string>()
  const desk = { answer: 0, hasTrash: true }
  const app = {
    startup: {
      CORE_ROOT: core,
      WORKSPACE_ROOT: base,
      TESSELLAR_ROOT: join(base, 'tessellar'),
      USER_DATA: join(base, 'data'),
      CREDS_DIR: join(base, 'secrets'),
      APP_ROOT: join(base, 'app'),
      MAIN_FOLDER: join(base, 'app'),
      ENGINE_DIR: join(base, 'app', 'engine'),
      APPROVED_ROOTS: [
        { key: 'brackwell', label: 'core', path: core, enabled: true, kind: 'builtin' },
      ],
    },
    host: {
      showMessageBox: async (options: MessageBoxOptions) => {
        asked.push(options)
        return desk.answer
      },
      openPath: async (path: string) => void opened.push(path),
      openUrl: async (url: string) => void opened.push(url),
      trashItem: async (path: string) => {
        if (!desk.hasTrash) throw new Error('There is no trash')
        renameSync(path, join(trash, basename(path)))
      },
      wasDropped: (path: string) => dropped.has(path),
    },
    all: () => [],
    anyWindowVisible: () => false,
    windowFromEvent: () => null,
    sendToAllWindows: (channel: string, payload: unknown) => pushed.push({ channel, payload }),
    appendCommandLog: (row: Partial<CommandLogRow>) => log.push(row),
  } as unknown as App
  const workspaces = createWorkspaces(app)
  const unsavedIn = async (path: string) => [...unsaved].filter((edited) => isInside(edited, path))
  const entries = createEntries(app.startup, createGitDecorations(), () =>
    connectedPaths(workspaces),
  )
  const { handlers, ...files } = createFiles(
    app,
    workspaces,
    {
      pathsIn: unsavedIn,
      keepDuring: async (_path, _save, write) => write(true),
      forgetSaved: async () => {},
    },
    createNameSearch(entries),
    treeCopies,
    gitPatience,
  )
  return {
    core,
    outside,
    trash,
    workspaces,
    handlers,
    files,
    asked,
    opened,
    log,
    pushed,
    dropped,
    unsaved,
    desk,
  }
}
