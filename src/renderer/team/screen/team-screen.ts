import { createStore } from '../../workbench/store.ts'
import { createToaster } from '../../workbench/toaster.ts'
import { createAgentChat } from '../chat/agent-chat.ts'
import { createTranscripts } from '../sessions/transcripts.ts'
import { teamMarks } from './team-marks.ts'
import type { TeamDrawerTarget, TeamHelpSection, TeamParts, TeamScreenState } from './team-parts.ts'

const FLASH_MS = 2800

const NOTHING_OPEN: TeamScreenState = {
  needsCore: false,
  help: null,
  drawer: null,
  isAddingTask: false,
  chat: null,
  chatError: null,
  launch: null,
  callout: null,
  transcript: null,
  openingTranscript: null,
  transcriptError: null,
}

/** The state of one Team page and all that its parts can do. */
export function createTeamScreen(given: Omit<TeamParts, 'state' | 'announce'>) {
  teamMarks.begin()
  const state = createStore(NOTHING_OPEN)
  const toaster = createToaster(FLASH_MS)
  const parts: TeamParts = { ...given, state, announce: toaster.say }
  return {
    ...parts,
    toaster,
    marks: teamMarks,
    chat: createAgentChat(parts),
    openSessionTranscript: createTranscripts(parts),

    openHelp(section: TeamHelpSection | null = null): void {
      teamMarks.addTeamHint('help-seen')
      if (section === 'lanes') teamMarks.stepDone('lanes')
      state.set({ help: { section } })
    },
    openDrawer(drawer: TeamDrawerTarget): void {
      teamMarks.stepDone('owner')
      state.set({ drawer })
    },
    closeDrawer: () => state.set({ drawer: null }),
  }
}

export type TeamScreen = ReturnType<typeof createTeamScreen>
