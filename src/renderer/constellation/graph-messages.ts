import type { KelvoOS } from '../../shared/channels/bridge.ts'
import {
  agentOfNode,
  comesFromFolderGraph,
  type DocumentMessage,
} from '../../shared/constellation/messages.ts'
import { isAbsolutePath, lastPathSegment } from '../../shared/constellation/paths.ts'
import type { FileEntry } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import type { Say } from '../workbench/toaster.ts'
import type { DockActions } from './docks/dock-actions.ts'
import { type ConstellationStore, selectionOf } from './screen-state.ts'
import { makeRecentFileEntry, type RecentFileEntry } from './workbench-context.ts'

/** What the operator asked for by a click in the graph. */
export type GraphRequest = Exclude<DocumentMessage, { type: 'shortcut' | 'placeChanged' }>

interface MessageParts {
  state: ConstellationStore
  bridge: Pick<KelvoOS, 'browseWorkspace'>
  docks: Pick<DockActions, 'openFile' | 'openFolder'>
  showToast: Say
  /** Adds a file or folder to what was opened for the selected node. */
  rememberOpen: (entry: RecentFileEntry) => void
}

/** Acts on what the graph says. Its paths are judged by the main process, which reads them. */
export function createMessageHandler(parts: MessageParts) {
  const { state, bridge, docks, showToast, rememberOpen } = parts

  /** The Core's own graph names folders relative to the Core, else to the folder that holds it. */
  async function list(path: string, coreRoot: string): Promise<FileEntry[]> {
    if (!isAbsolutePath(path) && coreRoot) {
      const inCore = await bridge.browseWorkspace(`${coreRoot}/${path}`, 2).catch(() => [])
      if (inCore.length > 0) return inCore
    }
    return bridge.browseWorkspace(path, 2)
  }

  async function browse(path: string, label: string, coreRoot: string): Promise<void> {
    try {
      const [folder] = await list(path, coreRoot)
      if (!folder) throw new Error('Folder returned no entries')
      docks.openFolder('right', folder)
      rememberOpen(makeRecentFileEntry(folder))
      showToast(`Opened ${folder.name || label}`)
    } catch (error) {
      const message = errorMessage(error)
      const isGone = /does not exist/i.test(message)
      showToast(
        isGone ? 'That path is not in this Core' : `Couldn't open ${label}: ${message}`,
        'bad',
      )
    }
  }

  async function openFile(path: string): Promise<void> {
    const name = lastPathSegment(path)
    console.info('[kelvo-os] constellation openFile', path)
    showToast(`Opening ${name}…`)
    try {
      rememberOpen(makeRecentFileEntry(await docks.openFile('right', path)))
      showToast(`Loaded ${name}`)
    } catch (error) {
      showToast(`Couldn't load ${name}: ${errorMessage(error)}`, 'bad')
    }
  }

  return (message: GraphRequest, coreRoot: string): void => {
    const { interactions, isFolderGraph } = state.get()
    state.set({
      interactions: interactions + 1,
      isFolderGraph: isFolderGraph || comesFromFolderGraph(message),
    })
    switch (message.type) {
      case 'nodeSelected': {
        const { nodeId, label, nodePath } = message
        const selection = selectionOf(nodeId, label, agentOfNode(nodeId), nodePath)
        state.set({ selectedNodeId: nodeId, selection })
        return
      }
      case 'browsePath':
        return void browse(message.path, message.label || lastPathSegment(message.path), coreRoot)
      case 'openFile':
        return void openFile(message.path)
    }
  }
}
