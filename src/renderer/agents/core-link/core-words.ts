import { counted } from '../../../shared/counted.ts'
import { type AgentProbeStatus, isMissingBrain } from './core-status.ts'
import type { RosterAgent } from './registry-persona.ts'

type ChipTone = 'probing' | 'err' | 'ok' | 'warn'

export function describeCoreLinkChip(status: AgentProbeStatus): { label: string; tone: ChipTone } {
  const { registryOk, registryCount, coreChat } = status
  if (registryOk === null) return { label: 'Checking Core…', tone: 'probing' }
  if (!registryOk) return { label: 'Registry unreadable', tone: 'err' }
  if (coreChat !== 'ok') return { label: 'Starter core — limited', tone: 'warn' }
  return { label: `Core linked — ${counted(registryCount, 'agent')} in registry`, tone: 'ok' }
}

export function chatTip({ name, registryOnly }: RosterAgent): string {
  return registryOnly
    ? `Starts a live Claude Code session with ${name}`
    : `Opens ${name}'s chat room in the Boardroom`
}

/** Explains why a chat couldn't be started. */
export function describeAgentChatFailure(
  agentId: string,
  name: string,
  raw: string | null | undefined,
): { title: string; body: string } {
  if (!raw || isMissingBrain(raw)) {
    return {
      title: 'Chat needs a full Core',
      body: `This Core has no agents/${agentId}/config.json, so there is no brain to launch for ${name}. Connect a full Orrelin Core in Settings and this button starts a real Claude Code session in ${name}'s folder.`,
    }
  }
  return {
    title: `Chat with ${name} failed`,
    body: `${raw} — chat resolves agents/${agentId}/config.json in the connected Core and launches Claude Code there. Connect a full Orrelin Core if this Core does not carry agent brains.`,
  }
}
