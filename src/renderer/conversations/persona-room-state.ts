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

/** Of one view. */
export interface PersonaRoomState {
  mode: ChatMode
  /** Of the workspace, which may be moved meanwhile. */
  folder: string | null
  /** The latest; it may have ended. */
  workbench: RoomWorkbench | null
  isCollapsed: boolean
  notice: string
}

/** What leads from a plan to work, and shows it. */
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
  /** Whether the agent waits for a decision: words for it would make one. */
  isAsked(sessionId: string): Promise<boolean>
}
