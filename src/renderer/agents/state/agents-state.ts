import type { SessionMeta, TerminalSessionContext } from '../../../shared/terminals/types.ts'
import { pageState } from '../../page-state.ts'
import { type AgentProbeStatus, readCoreStatus } from '../core-link/core-status.ts'
import type { AgentsTourTarget } from '../guidance/tour-target.ts'
import { AGENTS_SAMPLE_SEEN_KEY, readLastSeen } from '../sessions/session-marks.ts'

interface SavedSessions {
  /** Null before the first answer. */
  list: readonly SessionMeta[] | null
  status: 'loading' | 'ok' | 'error'
  error: string | null
}

export interface OpenTranscript {
  meta: SessionMeta
  content: string
  sample: boolean
}

/** A terminal in which an agent runs. */
export interface AgentChatDockSession {
  /** Counts up: each launch gets a terminal of its own. */
  launch: number
  /** The id of the terminal's session; null until it runs. */
  sessionId: string | null
  /** The program has ended. What it said can still be read. */
  hasEnded: boolean
  agentId: string
  cwd: string
  command: string
  name: string
  context: TerminalSessionContext
}

/** A chat that couldn't be started. */
export interface AgentChatIssue {
  agentId: string
  raw: string | null
}

/** What a profile is opened for. */
export interface ProfileVisit {
  chatIssue?: AgentChatIssue
  /** The saved chats, or one of them that is being read. */
  shows?: 'sessions' | 'transcript'
  /** A skill to point at. */
  skillId?: string
}

/** The hand-off of the dock's session to another agent. `isOpen`: the choice of that agent shows. */
interface HandOff {
  isOpen: boolean
  targetId: string | null
  isRunning: boolean
  /** The session that ended for the hand-off. */
  from: AgentChatDockSession | null
}

export interface AgentsState {
  /** Whose profile shows in place of the roster. */
  selectedId: string | null
  visit: ProfileVisit
  search: string
  probe: AgentProbeStatus
  sessions: SavedSessions
  /** When the saved sessions were last seen before this visit. */
  lastSeen: string | null
  sampleSeen: boolean
  /** What is being read, below the roster or in the profile. */
  transcript: OpenTranscript | null
  helpOpen: boolean
  tourTarget: AgentsTourTarget | null
  dock: AgentChatDockSession | null
  handOff: HandOff
}

/** Whose session runs, or is about to. */
export function agentInSession({ dock }: Pick<AgentsState, 'dock'>): string | null {
  return dock && !dock.hasEnded ? dock.agentId : null
}

export const NO_HAND_OFF: HandOff = {
  isOpen: false,
  targetId: null,
  isRunning: false,
  from: null,
}

export function initialAgentsState(): AgentsState {
  return {
    selectedId: null,
    visit: {},
    search: '',
    probe: readCoreStatus(),
    sessions: { list: null, status: 'loading', error: null },
    lastSeen: readLastSeen(),
    sampleSeen: pageState.read(AGENTS_SAMPLE_SEEN_KEY) === '1',
    transcript: null,
    helpOpen: false,
    tourTarget: null,
    dock: null,
    handOff: NO_HAND_OFF,
  }
}
