import { useCallback, useEffect, useState } from 'react'
import { text } from '../../shared/values.ts'
import type { WorkspaceRecord } from '../../shared/workspaces/types.ts'
import { pageState } from '../page-state.ts'
import { forgetPendingChatRoom, pendingChatRoom } from '../workbench/chat-hand-off.ts'
import { useWorkbench, useWorkbenchNow } from '../workbench/dock-context.ts'
import { useWindowEvent } from '../workbench/window-events.ts'
import { activeWorkspace, connectedWorkspaces } from '../workbench/workbench-state.ts'
import type { HeldWork } from './persona-room-state.ts'
import { BOARDROOM_ROOM, isKnownChatRoom, SHARED_ROOMS } from './rooms.ts'

export interface OpenRoom {
  key: string
  id: string
  workspace: WorkspaceRecord | null
}

export interface RoomActivity {
  /** Somebody replies there, or works. */
  isRunning: boolean
  /** The agent's work that ends with the room, if there is any. */
  work: HeldWork | null
}

function chatRoomKey(workspaceId: string | undefined): string {
  return `orrelin.chat.room.${workspaceId || 'core'}`
}

function rememberedRoom(workspaceId: string | undefined): string {
  const room = pageState.read(chatRoomKey(workspaceId))
  return room !== null && isKnownChatRoom(room) ? room : BOARDROOM_ROOM.id
}

function firstRoom(workspaceId: string | undefined): string {
  const pending = pendingChatRoom()
  return pending !== null && isKnownChatRoom(pending) ? pending : rememberedRoom(workspaceId)
}

function openRoom(id: string, workspace: WorkspaceRecord | null): OpenRoom {
  return SHARED_ROOMS.has(id)
    ? { key: id, id, workspace: null }
    : { key: `${id}.${workspace?.id ?? 'core'}`, id, workspace }
}

/**
 * The room that the operator is in, and those that stay: a reply and an agent at work go on while the
 * operator is in another room or workspace.
 */
export function useOpenRooms(workspace: WorkspaceRecord | null) {
  const workspaceId = workspace?.id
  const connected = useWorkbench(connectedWorkspaces)
  const workspaceNow = useWorkbenchNow(activeWorkspace)
  const [selectedId, setSelectedId] = useState(() => firstRoom(workspaceId))
  const selected = openRoom(selectedId, workspace)
  const [opened, setOpened] = useState<readonly OpenRoom[]>([selected])
  const [activities, setActivities] = useState<Readonly<Record<string, RoomActivity>>>({})
  const [shownWorkspaceId, setShownWorkspaceId] = useState(workspaceId)

  // Not while drawing: React may draw twice, and has to find the pending room both times.
  useEffect(() => {
    if (pendingChatRoom() === null) return
    pageState.write(chatRoomKey(workspaceId), selectedId)
    forgetPendingChatRoom()
  }, [workspaceId, selectedId])

  function show(id: string): void {
    setSelectedId(id)
    const room = openRoom(id, workspace)
    setOpened((rooms) => (rooms.some(({ key }) => key === room.key) ? rooms : [...rooms, room]))
  }

  if (workspaceId !== shownWorkspaceId) {
    setShownWorkspaceId(workspaceId)
    setOpened((rooms) => rooms.filter(({ key, id }) => SHARED_ROOMS.has(id) || isAlive(key)))
    show(rememberedRoom(workspaceId))
  }

  function isAlive(key: string): boolean {
    return activities[key]?.isRunning === true || heldWork(key) !== null
  }

  function heldWork(key: string): HeldWork | null {
    return activities[key]?.work ?? null
  }

  function select(id: string): void {
    pageState.write(chatRoomKey(workspaceId), id)
    show(id)
  }

  useWindowEvent('orrelin:open-chat-room', (detail) => {
    const room = text(detail?.room)
    if (isKnownChatRoom(room)) {
      // Not `workspaceId`: while the chat is hidden, that stays the workspace it was last seen in.
      pageState.write(chatRoomKey(workspaceNow()?.id), room)
      show(room)
    }
    // A chat that opens later goes by the remembered room: the operator may have gone on to another.
    forgetPendingChatRoom()
  })

  // Ends their agents at once: rooms of a hidden chat don't hear that their folder has gone.
  useWindowEvent('orrelin:workspace-disconnected', (detail) => {
    for (const { key, workspace } of opened) {
      if (workspace && workspace.id === detail?.id) heldWork(key)?.end()
    }
  })

  const rooms = opened.flatMap((room) => {
    if (!room.workspace) return room
    // The workspace may have been renamed or disconnected since.
    const workspace = connected.find(({ id }) => id === room.workspace?.id)
    return workspace ? { ...room, workspace } : []
  })
  return {
    selected,
    rooms,
    select,
    isRunning: (id: string) => activities[openRoom(id, workspace).key]?.isRunning === true,
    /** The agents at work that end with the chat, each with the id of its room. */
    heldWork: () =>
      rooms.flatMap(({ key, id }) => {
        const work = heldWork(key)
        return work ? { ...work, room: id } : []
      }),
    report: useCallback(
      (key: string, activity: RoomActivity) =>
        setActivities((activities) => ({ ...activities, [key]: activity })),
      [],
    ),
  }
}
