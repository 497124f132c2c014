import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import type { PageState } from '../../page-state.ts'
import type { Store } from '../../workbench/store.ts'
import type { AgentsState } from './agents-state.ts'

/** What every part of the Agents screen works with; tests hand in their own. */
export interface AgentsParts {
  state: Store<AgentsState>
  bridge: KelvoOS
  storage: Pick<PageState, 'write' | 'remove' | 'load'>
  /** One sentence in the screen's status line, in place of the last. */
  announce: (text: string) => void
  /** The same for what was done in a profile. */
  notify: (text: string, lastsMs?: number) => void
}
