import { createContext, useContext } from 'react'
import { useStore } from '../../workbench/store.ts'
import type { TeamScreenState } from './team-parts.ts'
import type { TeamScreen } from './team-screen.ts'

export const TeamScreenContext = createContext<TeamScreen | null>(null)

/** What the parts of the page can do. It never changes, so no component is drawn again for it. */
export function useTeamScreen(): TeamScreen {
  return useContext(TeamScreenContext)!
}

export function useTeamScreenState<Value>(select: (state: TeamScreenState) => Value): Value {
  return useStore(useTeamScreen().state, select)
}
