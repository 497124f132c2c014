import { quoteForShell } from '../../../shared/terminals/typed-text.ts'
import { errorMessage } from '../../../shared/values.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { confirmTerminalClose } from '../../terminals/terminal-close.ts'
import type { ChatPanelState, TeamParts } from '../screen/team-parts.ts'
import { sanitizeChatBrief } from './brief.ts'

/** Time for a closed chat's transcript, which is written once its terminal has ended. */
const TRANSCRIPT_MS = 1500

/** The one chat of the page: an agent's program in a terminal. */
export function createAgentChat(parts: TeamParts) {
  const { state, bridge, announce, refreshSessions } = parts

  async function open(persona: PersonaCatalogEntry, brief = ''): Promise<void> {
    if (state.get().launch) return
    if (state.get().needsCore) {
      state.set({ callout: { persona, brief, mode: 'preflight' } })
      return
    }
    state.set({ launch: { id: persona.id, hasBrief: brief !== '' }, chatError: null })
    const answer = await bridge
      .agentChat(persona.id)
      .catch((error) => ({ ok: false as const, error: errorMessage(error), code: undefined }))
    state.set({ launch: null })
    if (answer.ok) show(persona, answer, brief)
    else if (answer.code === 'not-provisioned') {
      state.set({ callout: { persona, brief, mode: 'failure' } })
    } else state.set({ chatError: answer.error || 'Agent chat unavailable' })
  }

  function show(
    persona: PersonaCatalogEntry,
    launch: { cwd: string; command: string; name: string; shell: string },
    wanted: string,
  ): void {
    const { cwd, command, shell } = launch
    const name = launch.name || persona.name
    const line = /^claude\b/.test(command) ? sanitizeChatBrief(wanted) : ''
    const quoted = line && quoteForShell(shell, line)
    const chat: ChatPanelState = {
      cwd,
      command: quoted ? `${command} ${quoted}` : command,
      name,
      context: {
        surface: 'agent',
        agent: persona.id,
        client: '_global',
        title: `Agent chat — ${name}`,
        source: 'orrelin-os-team-tab',
      },
      brief: quoted ? line : '',
    }
    const running = state.get().chat
    const isOther = running && chatKey(running) !== chatKey(chat)
    if (isOther && !confirmTerminalClose(running.name)) return
    state.set({ chat })
    const unsafe = `without the brief, which isn't safe to type into ${shell}`
    const told = quoted ? 'brief attached' : line && unsafe
    announce([`Chat opened with ${name}`, told].filter(Boolean).join(' — '))
  }

  return {
    open,
    close(): void {
      state.set({ chat: null })
      setTimeout(refreshSessions, TRANSCRIPT_MS)
    },
    retry(): void {
      const { callout } = state.get()
      state.set({ callout: null })
      if (callout) void open(callout.persona, callout.brief)
    },
  }
}

/** Identifies a chat's session: another agent, folder or command needs another one. */
export function chatKey({ context, cwd, command }: ChatPanelState): string {
  return JSON.stringify([context.agent, cwd, command])
}
