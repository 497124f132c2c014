import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { Store } from '../workbench/store.ts'
import type { ChatMode } from './chat-mode.ts'
import type { PersonaTalk } from './persona-talk.ts'
import type { PersonaWorkbenchEntry, PersonaWorkbenches } from './workbenches.ts'

/** The session of the agent that works in this room. */
export interface RoomWorkbench extends PersonaWorkbenchEntry {
  /** This view launched it and holds its terminal; others only look on. */
  owned: boolean
}

/** An agent at work in a terminal that closes with the view of its room. */
export interface HeldWork {
  sessionId: string
  /** Ends the session too: one that outlives the app would go on unseen without its terminal. */
  end(): void
}

/** What one view of an agent's room shows, beside the talk that all its views share. */
export interface PersonaRoomState {
  mode: ChatMode
  /** The workspace's folder, which may be moved while the room is open. */
  folder: string | null
  /** The room's latest work session; it may have ended. */
  workbench: RoomWorkbench | null
  isCollapsed: boolean
  notice: string
}

/** Needed by an agent's room, and by its lanes that launch work and show it. */
export interface PersonaRoomParts {
  bridge: KelvoOS
  persona: { id: string; name: string }
  /** None stands for the Core. */
  workspace: { id: string; path: string | null } | null
  workbenches: PersonaWorkbenches
  talk: PersonaTalk
  state: Store<PersonaRoomState>
  /** Asks the operator before running work is ended. */
  confirmClose(name: string): boolean
  /** What the agent's terminal shows: nothing until the agent has started. */
  readScreen(sessionId: string): Promise<string | undefined>
}
