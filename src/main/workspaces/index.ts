import type { Stop } from '../../host/api.ts'
import type { App } from '../application/app.ts'
import { createExternalOpens } from './external-opens.ts'
import { createFileGrants, type FileGrants } from './file-grants.ts'
import { folderHandlers, registryHandlers } from './handlers.ts'
import { createPathGuard, type PathGuard } from './path-guard.ts'
import { createRegistry, type Registry } from './registry.ts'

export interface Workspaces
  extends Registry,
    PathGuard,
    Pick<FileGrants, 'grantExternalFile' | 'grantExternalRead'> {
  readonly handlers: ReturnType<typeof registryHandlers> & ReturnType<typeof folderHandlers>
  /** The operating system asks the app to open these. */
  openExternalFiles(paths: readonly string[]): void
  /** Runs after each change of the list, before the pages hear of it. */
  onChanged(listener: () => void): Stop
  /** For whoever changes the list other than through a channel. */
  broadcastWorkspaces(): void
}

export function createWorkspaces(app: App): Workspaces {
  const registry = createRegistry(app.startup)
  const grants = createFileGrants()
  const guard = createPathGuard(app.startup, registry.userWorkspaceRoots, grants)
  const externalOpens = createExternalOpens(guard)
  const listeners = new Set<() => void>()
  /** Where each folder lay last, by its id. Disconnected ones too: the disk keeps no name of them. */
  const places = new Map(registry.connectedWorkspaces().map(({ id, path }) => [id, path]))

  function broadcastWorkspaces(): void {
    for (const listener of listeners) listener()
    app.sendToAllWindows('kelvo:workspacesChanged', registry.listWorkspaces())
    for (const { id, path: to } of registry.connectedWorkspaces()) {
      const from = places.get(id) ?? to
      if (from !== to) app.sendToAllWindows('kelvo:itemMoved', { from, to })
      places.set(id, to)
    }
  }

  return {
    ...registry,
    ...guard,
    grantExternalFile: grants.grantExternalFile,
    grantExternalRead: grants.grantExternalRead,
    handlers: {
      ...registryHandlers(registry, externalOpens.take, broadcastWorkspaces),
      ...folderHandlers(app, registry, guard, broadcastWorkspaces),
    },
    openExternalFiles(paths) {
      const opened = paths.map((path) => path.trim()).filter((path) => path !== '')
      for (const path of opened) {
        grants.grantExternalFile(path)
        externalOpens.add(path)
      }
      if (opened.length > 0) app.sendToAllWindows('kelvo:externalOpenPending', undefined)
    },
    onChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    broadcastWorkspaces,
  }
}
