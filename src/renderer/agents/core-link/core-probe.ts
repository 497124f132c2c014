import { dequal } from 'dequal'
import type { AgentChatLaunch } from '../../../shared/agents/core-agents.ts'
import type { MindAgent } from '../../../shared/agents/mind.ts'
import { errorMessage } from '../../../shared/values.ts'
import type { AgentsParts } from '../state/agents-parts.ts'
import {
  type AgentProbeStatus,
  classifyAgentProbe,
  type PerAgentProbe,
  saveCoreStatus,
} from './core-status.ts'

/** Finds out whether the connected Core can carry the agents. It starts no program. */
export function createCoreProbe({ state, bridge }: AgentsParts) {
  function change(patch: Partial<AgentProbeStatus>): void {
    state.set({ probe: { ...state.get().probe, ...patch } })
  }

  async function readRegistry(): Promise<{ agents: readonly MindAgent[]; error: string | null }> {
    try {
      const answer = await bridge.getMind()
      if (answer.ok) return { agents: answer.agents, error: null }
      return { agents: [], error: answer.error || 'Registry read unavailable' }
    } catch (error) {
      return { agents: [], error: errorMessage(error) }
    }
  }

  function report(agentId: string, patch: Partial<PerAgentProbe>): void {
    const { perAgent } = state.get().probe
    const known = perAgent.get(agentId)
    const next = { chat: 'error' as const, skills: 0, ...known, ...patch }
    if (known && dequal({ ...known }, next)) return
    change({ perAgent: new Map(perAgent).set(agentId, next) })
    saveCoreStatus(state.get().probe)
  }

  async function askChat(agentId: string): Promise<AgentChatLaunch> {
    try {
      return await bridge.agentChat(agentId)
    } catch (error) {
      return { ok: false, error: errorMessage(error) }
    }
  }

  return {
    report,

    /** Asks how to start a chat with an agent. Whether that works is remembered for the roster. */
    async prepareChat(agentId: string): Promise<AgentChatLaunch> {
      const answer = await askChat(agentId)
      const chatError = answer.ok ? undefined : answer.error
      report(agentId, { chat: classifyAgentProbe(answer), chatError })
      return answer
    },

    async recheck(): Promise<void> {
      change({ probing: true })
      const { agents, error } = await readRegistry()
      const asked = agents.some(({ id }) => id === 'oskin') ? 'oskin' : agents[0]?.id
      const answer = await askChat(asked || 'oskin')
      change({
        probing: false,
        registryOk: error === null,
        registryError: error,
        registryCount: agents.length,
        mindAgents: agents,
        coreChat: classifyAgentProbe(answer),
        coreChatError: answer.ok ? null : answer.error || 'Chat preflight unavailable',
        checkedAt: new Date().toISOString(),
      })
      saveCoreStatus(state.get().probe)
    },
  }
}
