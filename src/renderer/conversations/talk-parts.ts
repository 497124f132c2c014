import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { Store } from '../workbench/store.ts'
import type { TypedText } from '../workbench/typed-text.ts'
import type { Conversation } from './conversation.ts'

/** What is going on between the operator and an agent: only one thing at a time. */
export interface PersonaTalkState {
  doing: 'consult' | 'launch' | null
  /** Whether a plan is being drafted, or waits for the operator. */
  plan: 'drafting' | 'ready' | null
}

/** What the lanes for questions and for plans work with. */
export interface PersonaTalkParts {
  bridge: KelvoOS
  persona: { id: string; name: string }
  /** The workspace of the talk, in which the agent reads. */
  workspaceId: string
  conversation: Conversation
  draft: TypedText
  /** The last brief that another screen put into the draft: the next one takes its place. */
  handedBrief: TypedText
  state: Store<PersonaTalkState>
}
