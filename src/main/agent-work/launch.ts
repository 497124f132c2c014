import type { Page } from '../../host/api.ts'
import type { WorkLaunchResult } from '../../shared/agent-work/types.ts'
import { AGENT_WORK_BRIEF_MAX_CHARS, CHAT_AGENT_ID_RE } from '../../shared/conversations/limits.ts'
import { errorMessage, text } from '../../shared/values.ts'
import { scrubChatEnv, withProgramPath } from '../agents/agent-environment.ts'
import { resolveClaudeBin } from '../agents/agent-programs.ts'
import type { App } from '../application/app.ts'
import type { OwnerTicket } from '../application/lifetime/owner-lifecycle.ts'
import { OPERATORS_SETTINGS } from '../conversations/backends/claude.ts'
import { createPreambles } from '../conversations/preambles.ts'
import { terminalEnvironment } from '../terminals/launch.ts'
import { newSessionId } from '../terminals/sessions.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { buildAgentWorkBrief } from './brief.ts'
import type { WorkTerminals } from './terminals.ts'
import { findWorkFolder } from './work-folder.ts'

export interface WorkOrder {
  agentId: unknown
  /** The folder to work in. Without one, work starts where the operator is. */
  rootPath: unknown
  brief: unknown
  /** Whether the session outlives the app. Overrides the folder's policy. */
  persistent?: boolean
  surface?: 'agent-work' | 'grid-worker'
  taskId?: string
  gridLabel?: string
}

export interface WorkNeighbours {
  workspaces: Workspaces
  terminals: WorkTerminals
}

export type LaunchAgentWork = ReturnType<typeof createAgentWorkLaunch>

/**
 * Hands a brief to an agent: the operator's own `claude`, at work in a terminal that the page
 * watches. It may edit files there unasked; for everything else it asks. Take the page's ticket
 * before the first wait.
 */
export function createAgentWorkLaunch(
  app: Pick<App, 'owners' | 'startup'>,
  { workspaces, terminals }: WorkNeighbours,
) {
  const { agentPersonaHeader } = createPreambles(app.startup.CORE_ROOT)

  return async function launchAgentWorkCore(
    ticket: OwnerTicket<Page>,
    order: WorkOrder,
  ): Promise<WorkLaunchResult> {
    try {
      const agent = text(order.agentId)
      if (!CHAT_AGENT_ID_RE.test(agent)) return refused('invalid agent id')
      const { root: cwd, workspaceId } = findWorkFolder(
        app.startup,
        workspaces,
        text(order.rootPath),
      )
      const brief = trimmedBrief(order.brief)
      if (!brief) return refused('empty brief')
      if (brief.length > AGENT_WORK_BRIEF_MAX_CHARS) {
        const limit = AGENT_WORK_BRIEF_MAX_CHARS
        return { ok: false, error: 'brief-too-long', limit, length: brief.length }
      }
      const claude = await resolveClaudeBin()
      if (!claude) return refused('claude-not-found')
      const env = await withProgramPath(claude, scrubChatEnv(terminalEnvironment()))
      await terminals.untilLaneIsKnown(cwd, order.persistent)
      if (!app.owners.isCurrent(ticket)) return refused('requester-gone')

      const id = newSessionId()
      const session = terminals.startSession({
        id,
        owner: ticket.owner,
        program: claude,
        args: [
          ...OPERATORS_SETTINGS,
          ...['--permission-mode', 'acceptEdits'],
          buildAgentWorkBrief(agentPersonaHeader(agent), agent, brief, id),
        ],
        cwd,
        env: env as Record<string, string>,
        persistent: order.persistent,
        loggedCommand: 'claude <work brief>',
        ...describeSession(agent, order),
      })
      if (!app.owners.isCurrent(ticket)) {
        if (ticket.owner) await terminals.endSession(ticket.owner, id)
        return refused('requester-gone')
      }
      return {
        ok: true,
        sessionId: id,
        runId: id,
        cwd,
        workspaceId,
        persistent: session.persistent ?? false,
      }
    } catch (error) {
      return refused(errorMessage(error))
    }
  }
}

/** How the session is found again: in lists, in its transcript and in the command log. */
function describeSession(agent: string, { surface = 'agent-work', taskId, gridLabel }: WorkOrder) {
  const label = `${surface === 'grid-worker' ? 'Grid worker' : 'Agent work'} terminal — ${agent}`
  return {
    metadata: { agent, surface, label: gridLabel, preset: 'claude', taskId },
    context: {
      surface,
      agent,
      title: gridLabel || `Agent work — ${agent}`,
      source: `orrelin-os-${surface}`,
      taskId,
      gridLabel,
    },
    reason: surface,
    label,
    startLabel: label,
  }
}

/** The brief without null characters: arguments end at one, and the rest would go missing. */
export function trimmedBrief(brief: unknown): string {
  return text(brief).replaceAll('\0', '').trim()
}

function refused(error: string): { ok: false; error: string } {
  return { ok: false, error }
}
