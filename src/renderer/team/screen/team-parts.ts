import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { TeamLane } from '../../../shared/team/lanes.ts'
import type { SessionMeta, TerminalSessionContext } from '../../../shared/terminals/types.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import type { Store } from '../../workbench/store.ts'
import type { ViewId } from '../../workbench/view-ids.ts'
import type { TeamOwner } from '../owners/merge-owners.ts'

export const TEAM_HELP_SECTIONS = ['lanes', 'alerts', 'dataflow'] as const
export type TeamHelpSection = (typeof TEAM_HELP_SECTIONS)[number]

export type TeamDrawerTarget =
  { kind: 'owner'; owner: TeamOwner } | { kind: 'lane'; lane: TeamLane | 'all' }

export interface ChatPanelState {
  cwd: string
  command: string
  name: string
  context: TerminalSessionContext
  /** What the agent was told with the first command. */
  brief: string
}

/** Says why an agent can't chat. Its launch was tried only in the mode `failure`. */
export interface CoreCalloutState {
  persona: PersonaCatalogEntry
  brief: string
  mode: 'preflight' | 'failure'
}

/** What several parts of the page share; the rest each keeps for itself. */
export interface TeamScreenState {
  /** The Core lists no agents, so none can be launched. */
  needsCore: boolean
  /** Null while the help is closed. */
  help: { section: TeamHelpSection | null } | null
  drawer: TeamDrawerTarget | null
  isAddingTask: boolean
  chat: ChatPanelState | null
  chatError: string | null
  /** The agent whose chat is being opened. */
  launch: { id: string; hasBrief: boolean } | null
  callout: CoreCalloutState | null
  transcript: { meta: SessionMeta; content: string } | null
  /** The file of the transcript that is being read. */
  openingTranscript: string | null
  transcriptError: string | null
}

export interface TeamParts {
  state: Store<TeamScreenState>
  bridge: KelvoOS
  announce: (text: string) => void
  onNavigate: (view: ViewId) => void
  /** Asks every source again. */
  refresh: () => Promise<unknown>
  refreshSessions: () => void
}
