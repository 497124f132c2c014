import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { Store } from '../workbench/store.ts'
import type { TypedText } from '../workbench/typed-text.ts'
import type { Conversation } from './conversation.ts'

/** Only one thing at a time. */
export interface PersonaTalkState {
  doing: 'consult' | 'launch' | null
  /** It is drafted, or waits for the operator. */
  plan: 'drafting' | 'ready' | null
}

/** What both lanes of a talk work with. */
export interface PersonaTalkParts {
  bridge: KelvoOS
  persona: { id: string; name: string }
  /** Where the talk is, and its agent reads. */
  workspaceId: string
  conversation: Conversation
  draft: TypedText
  /** The last that another screen put into the draft: the next one takes its place. */
  handedBrief: TypedText
  state: Store<PersonaTalkState>
}
