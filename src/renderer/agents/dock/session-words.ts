import type { AgentChatLaunch } from '../../../shared/agents/core-agents.ts'
import type { SessionMeta, TerminalSessionContext } from '../../../shared/terminals/types.ts'
import type { AgentChatDockSession } from '../state/agents-state.ts'

/** Makes a text one line, free of control characters: a terminal would take them for keys. */
export function cleanInlineText(text: string): string {
  return text.replace(/[\s\p{Cc}]+/gu, ' ').trim()
}

export function buildContinueSessionPrompt({ title, file }: SessionMeta): string {
  const name = cleanInlineText(title || file)
  const session = name ? `our saved session "${name}"` : 'our last session'
  return `Continue from ${session} — read orrelin-mind/runtime/sessions/${cleanInlineText(file)} in this Core for context, then pick up where we left off.`
}

export function buildHandOffBrief(source: string): string {
  return `Picking up from ${source}: read ${source}'s latest saved session in orrelin-mind/runtime/sessions and continue the work.`
}

/** What the head of the session's transcript tells about it. */
function buildAgentChatSessionContext(agentId: string, name: string): TerminalSessionContext {
  return {
    surface: 'agent',
    agent: agentId,
    client: '_global',
    title: `Agent chat — ${name}`,
    source: 'orrelin-os-agent-page',
  }
}

export function dockSession(
  agentId: string,
  agentName: string,
  { cwd, command, name: ownName }: Extract<AgentChatLaunch, { ok: true }>,
): Omit<AgentChatDockSession, 'launch'> {
  const name = ownName || agentName
  const context = buildAgentChatSessionContext(agentId, name)
  return { agentId, cwd, command, name, context, sessionId: null, hasEnded: false }
}
