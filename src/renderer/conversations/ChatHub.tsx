import { type CSSProperties, type ReactNode, useCallback, useContext, useState } from 'react'
import { useCloseGuard } from '../docks/close-guards.ts'
import { PersonaAvatar } from '../personas/PersonaAvatar.tsx'
import { SavedSessionsList } from '../terminals/SavedSessionsList.tsx'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { activeWorkspace } from '../workbench/workbench-state.ts'
import { BoardroomChatPane } from './BoardroomChatPane.tsx'
import { BoardroomSeatBriefPanel } from './BoardroomSeatBriefPanel.tsx'
import styles from './ChatHub.module.css'
import { RoomPressesContext } from './DraftComposer.tsx'
import { AgentFeedRoom } from './feed/AgentFeedRoom.tsx'
import { type OpenRoom, type RoomActivity, useOpenRooms } from './open-rooms.ts'
import { PersonaChatRoom } from './PersonaChatRoom.tsx'
import { BOARDROOM_ROOM, type ChatRoomDescriptor, PERSONA_ROOMS, ROOM_GROUPS } from './rooms.ts'
import { TeamChatRoom } from './team/TeamChatRoom.tsx'

/** All rooms at the left, and beside them the one the operator is in. */
export function ChatHub(props: ScreenProps) {
  return <Hub label="Chats" {...props} />
}

/** The chats again, as the view "Boardroom". */
export function BoardroomView(props: ScreenProps) {
  return <Hub label="Boardroom" {...props} />
}

function Hub({ label, ...props }: ScreenProps & { label: string }) {
  const isKnown = useWorkbench(({ workspaces }) => workspaces !== null)
  return (
    <section aria-label={label} className={styles.screen}>
      {isKnown && <Rooms {...props} />}
    </section>
  )
}

function Rooms({ active, panelId }: ScreenProps) {
  const workspace = useWorkbench(activeWorkspace)
  const { selected, rooms, select, isRunning, heldWork, report } = useOpenRooms(workspace)
  useCloseGuard(panelId, {
    losses: () => ({
      files: [],
      terminals: heldWork().map(({ room, sessionId }) => ({
        name: ROOM_GROUPS.flat().find(({ id }) => id === room)!.name,
        sessionId,
      })),
    }),
    letGo() {
      for (const { end } of heldWork()) end()
    },
  })

  const [presses, setPresses] = useState(0)

  function enter(room: string): void {
    // Pressing the open room gives it the focus back.
    if (room === selected.id) setPresses(presses + 1)
    else select(room)
  }

  return (
    <div className={styles.hub}>
      <nav aria-label="Chats" className={styles.rail}>
        <h1>Chats</h1>
        {ROOM_GROUPS.map((group) => (
          <ul key={group[0]!.id}>
            {group.map((room) => (
              <li key={room.id}>
                <RoomRow
                  room={room}
                  isSelected={room.id === selected.id}
                  isRunning={isRunning(room.id)}
                  onSelect={enter}
                />
              </li>
            ))}
          </ul>
        ))}
      </nav>
      <div className={styles.rooms}>
        <RoomPressesContext value={presses}>
          {rooms.map((room) => (
            <Seen key={room.key} isSelected={room.key === selected.key}>
              <Room room={room} active={active && room.key === selected.key} onActivity={report} />
            </Seen>
          ))}
        </RoomPressesContext>
      </div>
    </div>
  )
}

interface RoomRowProps {
  room: ChatRoomDescriptor
  isSelected: boolean
  isRunning: boolean
  onSelect: (room: string) => void
}

function RoomRow({ room, isSelected, isRunning, onSelect }: RoomRowProps) {
  return (
    <button
      type="button"
      aria-current={isSelected}
      title={`${room.name}: ${room.subtitle}`}
      style={{ '--tint': room.color } as CSSProperties}
      onClick={() => onSelect(room.id)}
    >
      <PersonaAvatar persona={room} size={40} />
      <span className={styles.name}>
        <strong>{room.name}</strong>
        <small>{room.subtitle}</small>
      </span>
      {isRunning && <i role="img" aria-label="Replying…" title="Replying…" />}
    </button>
  )
}

/** Hides a room that isn't selected: it rests, but keeps its place and its size. */
function Seen({ isSelected, children }: { isSelected: boolean; children: ReactNode }) {
  const isSeen = useContext(PanelSeenContext)
  return (
    <div className={isSelected ? undefined : styles.hidden}>
      <PanelSeenContext value={isSeen && isSelected}>{children}</PanelSeenContext>
    </div>
  )
}

interface RoomProps {
  room: OpenRoom
  active: boolean
  onActivity: (roomKey: string, activity: RoomActivity) => void
}

function Room({ room: { key, id, workspace }, active, onActivity }: RoomProps) {
  const report = useCallback(
    (activity: RoomActivity) => onActivity(key, activity),
    [key, onActivity],
  )
  const props = { active, workspace, onActivity: report }
  if (id === 'boardroom') {
    return (
      <>
        <BoardroomChatPane persona={BOARDROOM_ROOM} {...props} />
        <BoardroomSeatBriefPanel workspaceId={workspace?.id} />
      </>
    )
  }
  if (id === 'feed') return <AgentFeedRoom />
  if (id === 'team') return <TeamChatRoom active={active} />
  if (id === 'history') {
    return (
      <div className={styles.history}>
        <SavedSessionsList emptyHint="No saved sessions yet. Closed terminal agent sessions land here." />
      </div>
    )
  }
  const persona = PERSONA_ROOMS.find((room) => room.id === id)
  return persona && <PersonaChatRoom persona={persona} {...props} />
}
