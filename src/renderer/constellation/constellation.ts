import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { type ControlMessage, controlMessage } from '../../shared/constellation/messages.ts'
import { lastPathSegment } from '../../shared/constellation/paths.ts'
import type { ConstellationSeat } from '../../shared/constellation/seats.ts'
import type { FileEntry, WorkspaceMapNode } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { createStore } from '../workbench/store.ts'
import { createToaster } from '../workbench/toaster.ts'
import { createDockActions } from './docks/dock-actions.ts'
import { createDockCommands } from './docks/dock-commands.ts'
import { createMessageHandler } from './graph-messages.ts'
import { createGuidance } from './guidance/guidance-actions.ts'
import {
  createConstellationRefreshController,
  type RefreshController,
} from './refresh-controller.ts'
import { createScreenKeys } from './screen-keys.ts'
import { type ConstellationState, initialConstellation, selectionOf } from './screen-state.ts'
import {
  makeRecentFileEntry,
  type RecentFileEntry,
  recentEntryToFolderEntry,
  recordCommand,
  recordOpen,
  storedContext,
  togglePin,
} from './workbench-context.ts'

const TOAST_MS = 3200
/** The graph names its agents by what they own. */
export const VIEW_MODE = 'spaces'

/** One screen with its graph and docks. Made once for each panel; the components draw its state. */
export function createConstellation(bridge: KelvoOS, panelId: string) {
  const state = createStore<ConstellationState>(initialConstellation())
  const toaster = createToaster(TOAST_MS)
  const showToast = toaster.say
  const docks = createDockActions({ state, bridge, panelId })
  let refresh: RefreshController | null = null
  let frame: HTMLIFrameElement | null = null
  let shownWorkspace = ''
  let place = ''

  const rememberOpen = (entry: RecentFileEntry, nodeId = state.get().selectedNodeId) =>
    storedContext.change((context) => recordOpen(context, nodeId, entry))

  /** Sends a message to the graph's document, if there is one. */
  function post(message: ControlMessage): void {
    // A sandboxed frame has no origin that could be named in place of "*".
    frame?.contentWindow?.postMessage(controlMessage(message), '*')
  }

  /** Tells of failures in a toast, for what has no place of its own to show them. */
  async function attempt(work: Promise<unknown>, failure: string, success?: string): Promise<void> {
    try {
      await work
      if (success) showToast(success)
    } catch (error) {
      showToast(`${failure}${errorMessage(error)}`, 'bad')
    }
  }

  function beginAnew(options?: { initial: boolean }): void {
    refresh?.setScope({ workspaceId: shownWorkspace, viewMode: VIEW_MODE }, true)
    refresh?.request(options)
  }

  /** Shows the graph of a workspace from the beginning. */
  function load(workspaceId: string): void {
    shownWorkspace = workspaceId
    place = ''
    state.set({
      frameUrl: null,
      error: null,
      selection: null,
      isFolderGraph: false,
      selectedNodeId: workspaceId === BUILTIN_ID ? 'root' : '__root__',
    })
    beginAnew({ initial: true })
  }

  return {
    panelId,
    state,
    docks,
    toaster,
    showToast,
    attempt,
    rememberOpen,
    post,
    guidance: createGuidance(state),
    runCommand: createDockCommands(state, docks),
    ...createScreenKeys(state),
    handleMessage: createMessageHandler({ state, bridge, docks, showToast, rememberOpen }),
    openInCursor: (path: string) =>
      attempt(
        bridge.openInCursor(path),
        "Couldn't open in Cursor: ",
        `Opened ${lastPathSegment(path)} in Cursor`,
      ),
    reveal: (path: string) => attempt(bridge.revealPath(path), 'Reveal failed: '),
    togglePin: (nodeId: string, entry: RecentFileEntry) =>
      storedContext.change((context) => togglePin(context, nodeId, entry)),
    recordCommand: (id: string, label: string) =>
      storedContext.change((context) => recordCommand(context, { id, label, ts: Date.now() })),
    setFrame(element: HTMLIFrameElement): () => void {
      frame = element
      return () => {
        if (frame === element) frame = null
      }
    },
    pickAgent({ id, name, role }: Pick<ConstellationSeat, 'id' | 'name' | 'role'>): void {
      const nodeId = `agent:${id}`
      post({ type: 'focusNode', id: nodeId, label: name })
      state.set({ selectedNodeId: nodeId, selection: selectionOf(nodeId, role, id) })
    },
    showMapNode(node: WorkspaceMapNode): void {
      post({ type: 'focusNode', id: node.id, label: node.label })
      state.set({ selectedNodeId: node.id })
      docks.openNode('right', node)
    },
    /** Opens what was chosen in the finder or the palette, which show a failure themselves. */
    async openEntry(entry: FileEntry): Promise<void> {
      if (entry.type === 'directory') docks.openFolder('right', entry)
      else await docks.openFile('right', entry.path)
      rememberOpen(makeRecentFileEntry(entry))
    },
    /** Opens the references to a path, be it a file or a folder. */
    async openReferences(path: string): Promise<void> {
      const [listed] = await bridge.browseWorkspace(path, 1).catch(() => [])
      const isFolder = listed?.path === path && listed.type === 'directory'
      const name = lastPathSegment(path)
      const file = recentEntryToFolderEntry({ path, rel: name, name, type: 'file' })
      docks.openReferences('right', isFolder ? listed : file)
    },
    createSpace(folder: string, command: string, label: string): void {
      docks.openTerminal('right', folder, command)
      state.set({ selection: null })
      showToast(`Creating ${label}, mkdir running in the terminal`)
    },
    /** Where the operator is in the graph, in the words of its document. */
    placeInGraph: () => place,
    keepPlace(told: string): void {
      place = told
    },
    load,
    reload: () => load(shownWorkspace),
    /** Asks for a new graph once a moved frame has read its document again, which may have been gone. */
    frameReloaded: () => beginAnew(),
    setActive: (active: boolean) => refresh?.setActive(active),
    visibilityChanged: () => refresh?.handleVisibilityChange(),
    /** Keeps the graph current from now on; answers the end of it. */
    start(isVisible: () => boolean): () => void {
      const controller = createConstellationRefreshController({
        now: Date.now,
        isVisible,
        setTimer: (callback, delayMs) => setTimeout(callback, delayMs),
        clearTimer: (timer) => clearTimeout(timer),
        fetchConstellation: ({ workspaceId, viewMode }) =>
          bridge.getConstellation(workspaceId, viewMode),
        onUrl: (frameUrl) => state.set({ frameUrl }),
        onError: (error) => state.set({ error }),
        onChanged: () => showToast('Constellation updated, workspace files changed'),
      })
      refresh = controller
      const listeners = [
        bridge.onWorkspaceFilesChanged((change) =>
          // A notice of dropped files names no workspace.
          controller.notifyWorkspaceChanged(change.workspaceId ?? shownWorkspace),
        ),
        bridge.onItemMoved(docks.followMove),
      ]
      return () => {
        for (const stopListening of listeners) stopListening()
        controller.dispose()
      }
    },
  }
}

export type Constellation = ReturnType<typeof createConstellation>
