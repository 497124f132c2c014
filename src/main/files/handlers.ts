import type { fileChannels } from '../../shared/channels/files.ts'
import { text, textList } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import type { Workspaces } from '../workspaces/index.ts'
import type { createCoreCommits } from './core-commits.ts'
import type { createOpeners } from './desktop-openers.ts'
import type { createDrops } from './drops.ts'
import type { createListing } from './listing.ts'
import type { createQuickNotes } from './quick-notes.ts'
import type { createReadSave, ForgetSaved } from './read-save.ts'
import type { createReferenceSearch } from './references.ts'
import type { createTerminalLinks } from './terminal-links.ts'
import type { createWorkspaceMap } from './workspace-map.ts'
import type { ResolveWorkspaceFile } from './workspace-paths.ts'
import type { createWorkspaceWatchers } from './workspace-watchers.ts'

interface FileServices {
  listing: ReturnType<typeof createListing>
  readSave: ReturnType<typeof createReadSave>
  openers: ReturnType<typeof createOpeners>
  resolveTerminalLink: ReturnType<typeof createTerminalLinks>
  map: ReturnType<typeof createWorkspaceMap>
  searchReferences: ReturnType<typeof createReferenceSearch>
  watchers: ReturnType<typeof createWorkspaceWatchers>
  notes: ReturnType<typeof createQuickNotes>
  drops: ReturnType<typeof createDrops>
  commitCore: ReturnType<typeof createCoreCommits>['commitCore']
  forgetSaved: ForgetSaved
}

export function fileHandlers(
  app: Pick<App, 'windowFromEvent'>,
  workspaces: Pick<Workspaces, 'resolveMappedPath'>,
  { listing, readSave, openers, map, watchers, notes, ...services }: FileServices,
  resolveWorkspaceFile: ResolveWorkspaceFile,
): HandlersOf<typeof fileChannels> {
  function located(rel: unknown): string {
    const path = resolveWorkspaceFile(text(rel))
    if (!path) throw new Error(`Not found in workspace: ${text(rel)}`)
    return path
  }

  return {
    'kelvo:getWorkspaceMap': () => map.workspaceMapSnapshot(),
    'kelvo:getWorkspaceRootNode': (_page, id) => listing.getWorkspaceRootNode(text(id)),
    'kelvo:browseWorkspace': (_page, targetPath, maxDepth) =>
      listing.listDirectory(workspaces.resolveMappedPath(text(targetPath)), maxDepth),
    'kelvo:searchWorkspace': (_page, query, nodeId) =>
      listing.searchWorkspace(text(query), text(nodeId)),
    'kelvo:searchReferences': (_page, targetPath) => services.searchReferences(text(targetPath)),
    'kelvo:getCleanupPlanner': () => map.cleanupPlannerSnapshot(),
    'kelvo:browseFiles': (_page, rootKey) => listing.browseRoot(text(rootKey) || 'orrelin-mind'),

    'kelvo:openInCursor': (_page, targetPath) => openers.openInCursor(text(targetPath)),
    'kelvo:openConstellationFile': async (_page, rel) => openers.openInCursor(located(rel)),
    'kelvo:openPath': (page, targetPath) =>
      openers.openDefaultApp(text(targetPath), app.windowFromEvent(page)),
    'kelvo:openExternalUrl': (_page, targetUrl) => openers.openExternalUrl(text(targetUrl)),
    'kelvo:revealPath': (_page, targetPath) => openers.revealPath(text(targetPath)),
    'kelvo:resolveTerminalLink': (_page, linkText, cwd) =>
      services.resolveTerminalLink(text(linkText), text(cwd)),

    'kelvo:readFile': (_page, targetPath) => readSave.readWorkspaceFile(text(targetPath)),
    'kelvo:readImageFile': (_page, targetPath) => readSave.readWorkspaceImage(text(targetPath)),
    'kelvo:readConstellationFile': async (_page, rel) => readSave.readWorkspaceFile(located(rel)),
    'kelvo:readConstellationImage': async (_page, rel) => readSave.readWorkspaceImage(located(rel)),
    async 'kelvo:saveFile'(page, targetPath, content) {
      // Turned into text, a forgotten argument would empty the file.
      if (typeof content !== 'string') throw new Error('Only text can be saved')
      const saved = await readSave.saveWorkspaceFile(text(targetPath), content)
      await services.forgetSaved(page, saved.path, content)
      return saved
    },

    'kelvo:notesAppend': (_page, note) => notes.append(text(note)),
    'kelvo:notesList': (_page, limit) => notes.list(limit),
    'kelvo:commitCore': (_page, paths, message, removeLock) =>
      envelope(() => services.commitCore(pathList(paths), text(message), removeLock === true)),

    'kelvo:dropPaths': (page, sources, destination) =>
      services.drops.drop(page, pathList(sources), text(destination)),
    'kelvo:stopDrop': () => services.drops.stopCopying(),
    'kelvo:startDrag': () => {
      // Chromium lets no page hand real files to the desktop.
      console.error('[startDrag] failed: files can not be dragged out of this window')
    },
    'kelvo:workspaceFilesSubscribe': (page) => watchers.subscribe(page),
    'kelvo:workspaceFilesUnsubscribe': (page) => watchers.unsubscribe(page),
  }
}

/** One path or several. */
function pathList(value: unknown): string[] {
  return (typeof value === 'string' ? [value] : textList(value)).filter((path) => path !== '')
}
