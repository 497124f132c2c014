import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'
import { refreshRequest } from '../../workbench/use-request.ts'
import type { AgentsParts } from '../state/agents-parts.ts'
import { SAMPLE_AGENT_SESSION, SAMPLE_SESSION_TRANSCRIPT } from './sample-session.ts'
import { AGENTS_SAMPLE_SEEN_KEY, saveLastSeen } from './session-marks.ts'

const UNAVAILABLE = 'capture unavailable'

/** The saved chats of the agents. It asks only when it is told to. */
export function createSessionList({ state, bridge, announce }: AgentsParts) {
  function fail(error: string): void {
    state.set({ sessions: { list: [], status: 'error', error } })
  }

  /** Shows a new list. An open profile has asked for its sessions itself, and asks again. */
  function show(list: readonly SessionMeta[]): void {
    state.set({ sessions: { list, status: 'ok', error: null } })
    const agent = state.get().selectedId
    if (agent !== null) void refreshRequest(['saved-sessions', agent, 'agent'])
  }

  return {
    show,

    async load(): Promise<void> {
      state.set({ sessions: { ...state.get().sessions, status: 'loading' } })
      try {
        const answer = await bridge.listSessions({ surface: 'agent' })
        if (!answer.ok) return fail(answer.error || UNAVAILABLE)
        show(answer.sessions)
        saveLastSeen()
      } catch (error) {
        fail(errorMessage(error))
      }
    },

    /** Opens a transcript, unless the operator has gone elsewhere meanwhile. */
    async read(meta: SessionMeta): Promise<void> {
      const { selectedId, visit } = state.get()
      const answer = await bridge
        .readSession(meta.file)
        .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
      if (state.get().selectedId !== selectedId || state.get().visit !== visit) return
      if (answer.ok) state.set({ transcript: { meta, content: answer.content, sample: false } })
      else announce(`“${meta.title}” can't be opened: ${answer.error || 'unavailable'}`)
    },

    openSample(): void {
      const transcript = {
        meta: SAMPLE_AGENT_SESSION,
        content: SAMPLE_SESSION_TRANSCRIPT,
        sample: true,
      }
      state.set({ transcript })
    },

    hideSample(): void {
      pageState.write(AGENTS_SAMPLE_SEEN_KEY, '1')
      const { transcript } = state.get()
      state.set({ sampleSeen: true, transcript: transcript?.sample ? null : transcript })
    },
  }
}

export type SessionList = ReturnType<typeof createSessionList>
