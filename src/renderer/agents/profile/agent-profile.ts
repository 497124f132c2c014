import { errorMessage } from '../../../shared/values.ts'
import { createStore } from '../../workbench/store.ts'
import type { AgentsScreen } from '../agents-screen.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import { firstTab, type ProfileTab, writeAgentDetailTab } from './detail-tab.ts'
import type { ProfileState } from './profile-state.ts'
import { createSkillActions } from './skill-actions.ts'

/** One visit to an agent's profile. Nothing polls. */
export function createAgentProfile(screen: AgentsScreen, agent: RosterAgent) {
  const { bridge, probe, elements, dock } = screen
  const state = createStore<ProfileState>({
    tab: firstTab(agent.id, screen.state.get().visit),
    isChatProbed: false,
    isLaunching: false,
    catalog: { status: 'loading', skills: [], error: '' },
    openRowId: null,
    busyRowId: null,
    editor: null,
    notes: '',
    isSaving: false,
  })

  async function loadCatalog(): Promise<void> {
    const { skills: known } = state.get().catalog
    state.set({ catalog: { status: 'loading', skills: known, error: '' } })
    try {
      const listing = await bridge.listAgentSkills(agent.id)
      if (!listing.ok) throw new Error(listing.error || 'Skill catalog unavailable')
      state.set({ catalog: { status: 'ok', skills: listing.skills, error: '' } })
      probe.report(agent.id, { skills: listing.skills.length })
    } catch (error) {
      state.set({ catalog: { status: 'error', skills: [], error: errorMessage(error) } })
      probe.report(agent.id, { skills: 0 })
    }
  }

  function mark(tab: ProfileTab): void {
    state.set({ tab })
    writeAgentDetailTab(agent.id, tab)
  }

  return {
    agent,
    state,
    mark,
    loadCatalog,
    skills: createSkillActions({ screen, state, agent, loadCatalog }),
    choose(tab: ProfileTab): void {
      mark(tab)
      elements.reveal(`agents-sec-${tab}`, 'start')
    },
    async startSession(): Promise<void> {
      if (state.get().isLaunching) return
      state.set({ isLaunching: true })
      await dock.startSession(agent)
      state.set({ isLaunching: false })
    },
    start(): void {
      const { tab } = state.get()
      const { shows, skillId } = screen.state.get().visit
      // What the profile was opened for comes into sight by itself.
      if (tab !== 'overview' && !shows && !skillId) elements.reveal(`agents-sec-${tab}`, 'start')
    },
    /** Asks the Core for the agent's skills, and whether a chat can start. */
    askCore(): void {
      void loadCatalog()
      void probe.prepareChat(agent.id).then(() => state.set({ isChatProbed: true }))
    },
  }
}

export type AgentProfile = ReturnType<typeof createAgentProfile>
