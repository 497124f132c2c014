import type { WorkbenchState } from './workbench-state.ts'

/** Why a command of the main process can't do anything here, to be said before it is run. Else empty. */
export const obstacleTo =
  (commandId: string) =>
  ({ snapshot }: Pick<WorkbenchState, 'snapshot'>): string =>
    snapshot?.security.commandAllowlist.find(({ id }) => id === commandId)?.obstacle ?? ''
