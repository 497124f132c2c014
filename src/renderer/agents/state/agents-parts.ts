import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { PageState } from '../../page-state.ts'
import type { Store } from '../../workbench/store.ts'
import type { AgentsState } from './agents-state.ts'

/** What every part of the Agents screen works with; tests hand in their own. */
export interface AgentsParts {
  state: Store<AgentsState>
  bridge: KelvoOS
  storage: Pick<PageState, 'write' | 'remove' | 'load'>
  /** Shows a message on the screen for some seconds. */
  announce: (text: string) => void
  /** Shows what was done in a profile, more briefly unless `lastsMs` says otherwise. */
  notify: (text: string, lastsMs?: number) => void
}
