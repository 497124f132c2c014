import { createDialogActions } from './dialog-actions.ts'
import type { MonitorParts } from './monitor-parts.ts'
import { createRegistryActions } from './registry-actions.ts'
import { createRowActions } from './row-actions.ts'
import { createTourActions } from './tour-actions.ts'

export type MonitorActions = ReturnType<typeof createMonitorActions>

/** The actions of one monitor. Each works on what is shown when it is called. */
export function createMonitorActions(parts: MonitorParts) {
  const rows = createRowActions(parts)
  return {
    ...rows,
    ...createDialogActions(parts, rows),
    ...createRegistryActions(parts),
    ...createTourActions(parts),
  }
}
