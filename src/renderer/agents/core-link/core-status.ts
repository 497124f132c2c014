import type { AgentChatLaunch } from '../../../shared/agents/core-agents.ts'
import type { MindAgent } from '../../../shared/agents/mind.ts'
import { isRecord, parseJson, record, text } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'

const AGENTS_CORE_STATUS_KEY = 'orrelin.agents.coreStatus.v1'

/** Whether a chat can be launched: `missing` when the Core has no settings for the agent. */
const CHAT_READINESS = ['ok', 'missing', 'error'] as const
export type ChatReadiness = (typeof CHAT_READINESS)[number]

export interface PerAgentProbe {
  chat: ChatReadiness
  /** How many skills the agent's catalog listed. */
  skills: number
  chatError?: string
}

export interface AgentProbeStatus {
  probing: boolean
  /** Null while it isn't known. */
  registryOk: boolean | null
  registryError: string | null
  registryCount: number
  /** The registry's agents; none are known until the first probe of this visit has ended. */
  mindAgents: readonly MindAgent[]
  coreChat: ChatReadiness | null
  coreChatError: string | null
  checkedAt: string | null
  /** What screens found out about single agents, in earlier visits too. */
  perAgent: ReadonlyMap<string, PerAgentProbe>
}

export function classifyAgentProbe(answer: AgentChatLaunch): ChatReadiness {
  if (answer.ok) return 'ok'
  return isMissingBrain(answer.error) ? 'missing' : 'error'
}

export function isMissingBrain(error: string | null | undefined): boolean {
  return /enoent|no such file|not found/i.test(error ?? '')
}

/** What the last visit found out about the Core, which holds until the first probe ends. */
export function readCoreStatus(): AgentProbeStatus {
  const stored = record(parseJson(pageState.read(AGENTS_CORE_STATUS_KEY)))
  const isKnown = typeof stored.registryOk === 'boolean'
  return {
    probing: true,
    registryOk: isKnown ? stored.registryOk === true : null,
    registryError: text(stored.registryError) || null,
    registryCount: Number(stored.registryCount) || 0,
    mindAgents: [],
    coreChat: isKnown ? readReadiness(stored.coreChat) : null,
    coreChatError: null,
    checkedAt: text(stored.checkedAt) || null,
    perAgent: new Map(
      Object.entries(record(stored.perAgent)).flatMap(([id, probe]) =>
        isRecord(probe) ? [[id, readAgentProbe(probe)]] : [],
      ),
    ),
  }
}

function readReadiness(stored: unknown): ChatReadiness {
  return CHAT_READINESS.find((readiness) => readiness === stored) ?? 'error'
}

function readAgentProbe(stored: Record<string, unknown>): PerAgentProbe {
  const chatError = text(stored.chatError)
  return {
    chat: readReadiness(stored.chat),
    skills: Number(stored.skills) || 0,
    ...(chatError && { chatError }),
  }
}

export function saveCoreStatus(status: AgentProbeStatus): void {
  const { checkedAt, registryOk, registryError, registryCount, coreChat, perAgent } = status
  const kept = {
    checkedAt: checkedAt ?? new Date().toISOString(),
    registryOk: registryOk === true,
    ...(registryError && { registryError }),
    registryCount,
    coreChat: coreChat ?? 'error',
    perAgent: Object.fromEntries(perAgent),
  }
  pageState.write(AGENTS_CORE_STATUS_KEY, JSON.stringify(kept))
}
