import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { waitOfSession } from '../../terminals/agent-wait.ts'
import { confirmTerminalClose } from '../../terminals/terminal-close.ts'
import { copyTextToClipboard } from '../../widgets/copy-text.ts'
import type { createCoreProbe } from '../core-link/core-probe.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import type { SessionList } from '../sessions/session-list.ts'
import type { AgentsParts } from '../state/agents-parts.ts'
import { type AgentChatDockSession, agentInSession, NO_HAND_OFF } from '../state/agents-state.ts'
import type { Navigation } from '../state/navigation.ts'
import { DOCK_ID, type ScreenElements } from '../state/screen-elements.ts'
import { awaitTranscript } from './hand-off.ts'
import {
  buildContinueSessionPrompt,
  buildHandOffBrief,
  cleanInlineText,
  dockSession,
} from './session-words.ts'
import { createStarter } from './starter.ts'

interface Neighbours {
  probe: ReturnType<typeof createCoreProbe>
  sessions: SessionList
  navigation: Navigation
  elements: ScreenElements
}

interface Launch {
  agent: RosterAgent
  /** What the agent's list of activity says of the launch. */
  activity: string
  prompt?: string
}

/** The one terminal of the screen, in which an agent runs. Nothing is copied from agent to agent. */
export function createChatDock(parts: AgentsParts, neighbours: Neighbours) {
  const { state, announce } = parts
  const { probe, sessions, navigation, elements } = neighbours
  const starter = createStarter(parts, elements.focusTerminal)
  let isLaunching = false
  let launches = 0

  function isRunning(): boolean {
    const { dock } = state.get()
    return !!dock?.sessionId && !dock.hasEnded
  }

  function close(): void {
    starter.forgetSession()
    starter.drop()
    state.set({ dock: null })
  }

  /** Lists the transcript of an ended session, once it is saved. False when that takes too long. */
  async function showTranscriptOf({ sessionId }: AgentChatDockSession): Promise<boolean> {
    const list = sessionId && (await awaitTranscript(parts, sessionId))
    if (list) sessions.show(list)
    return !!list
  }

  /** Starts a session. False when the agent can't be launched: its profile then says why. */
  async function launch({ agent, activity, prompt }: Launch): Promise<boolean> {
    const { dock } = state.get()
    if (isLaunching || (dock && isRunning() && !confirmTerminalClose(dock.name))) return false
    isLaunching = true
    const answer = await probe.prepareChat(agent.id)
    isLaunching = false
    if (!answer.ok || !answer.cwd) {
      const raw = answer.ok ? null : answer.error || null
      navigation.openProfile(agent.id, { chatIssue: { agentId: agent.id, raw } })
      return false
    }
    const { selectedId, visit } = state.get()
    if (selectedId !== agent.id || visit.chatIssue) navigation.openProfile(agent.id)
    if (dock) void showTranscriptOf(dock)
    starter.forgetSession()
    if (prompt) starter.queuePrompt(agent.id, prompt)
    launches += 1
    state.set({ dock: { ...dockSession(agent.id, agent.name, answer), launch: launches } })
    navigation.addActivity(agent.id, 'run', activity)
    return true
  }

  async function typeIntoSession(agentId: string, prompt: string): Promise<void> {
    const sessionId = state.get().dock?.sessionId
    const isAsked = sessionId && (await waitOfSession(sessionId)) === 'question'
    if (isAsked) starter.awaitSession(sessionId)
    if (!starter.isReady()) starter.queuePrompt(agentId, prompt)
    else if (starter.typeIntoChat(prompt)) {
      announce('Continue prompt typed into the live session — press Enter to send.')
      elements.reveal(DOCK_ID)
    } else if (await copyTextToClipboard(prompt)) {
      announce(
        'Session input not reachable — continue prompt copied; click the terminal and paste.',
      )
    } else {
      announce('Session input not reachable and copy failed — the transcript stays open.')
    }
  }

  return {
    isRunning,
    startSession: (agent: RosterAgent) =>
      launch({ agent, activity: `Started a session with ${agent.name}` }),

    async continueSession(session: SessionMeta): Promise<void> {
      const agent = navigation.findAgent(session.agent.trim())
      if (!agent) return
      const prompt = buildContinueSessionPrompt(session)
      if (agentInSession(state.get()) === agent.id) {
        if (state.get().selectedId !== agent.id) {
          navigation.openProfile(agent.id, { shows: 'transcript' })
          await sessions.read(session)
        }
        await typeIntoSession(agent.id, prompt)
        return
      }
      const title = cleanInlineText(session.title || session.file)
      const activity = `Continued saved session "${title}" with ${agent.name}`
      await launch({ agent, activity, prompt })
    },

    async endSession(): Promise<void> {
      const { dock } = state.get()
      if (!dock) return
      const shown = showTranscriptOf(dock)
      close()
      if (!(await shown)) await sessions.load()
    },

    /** Called for the first session of a launch, and for each that is started again in its place. */
    sessionStarted(sessionId: string): void {
      const { dock } = state.get()
      if (!dock) return
      state.set({ dock: { ...dock, sessionId, hasEnded: false } })
      starter.awaitSession(sessionId)
    },

    /** The program ended by itself; the dock still shows what it said. */
    sessionEnded(sessionId: string): void {
      const { dock } = state.get()
      if (dock?.sessionId !== sessionId) return
      starter.forgetSession()
      state.set({ dock: { ...dock, hasEnded: true } })
      void showTranscriptOf(dock)
    },

    chooseTarget: (targetId: string | null) =>
      state.set({ handOff: { ...state.get().handOff, targetId } }),

    openHandOff: (isOpen: boolean) => {
      if (!state.get().handOff.isRunning) state.set({ handOff: { ...NO_HAND_OFF, isOpen } })
    },

    /** Ends the session and has another agent go on from its transcript. */
    async handOff(target: RosterAgent): Promise<void> {
      const { dock, handOff } = state.get()
      if (!dock || handOff.isRunning) return
      const source = cleanInlineText(dock.name) || dock.agentId
      state.set({ handOff: { isOpen: true, targetId: target.id, isRunning: true, from: dock } })
      const shown = showTranscriptOf(dock)
      close()
      announce(`Ended ${source}'s session — waiting for the transcript to save…`)
      const isSaved = await shown
      const isLaunched = await launch({
        agent: target,
        activity: `Took a hand-off from ${source} — briefed on the latest saved session`,
        prompt: buildHandOffBrief(source),
      })
      if (isLaunched) {
        announce(
          isSaved
            ? `${source}'s transcript saved — briefing ${target.name} now.`
            : `Launched ${target.name} — ${source}'s transcript was still saving, so the briefing points at the latest saved session.`,
        )
      }
      state.set({ handOff: NO_HAND_OFF })
    },
  }
}
