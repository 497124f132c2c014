import type { TeamAlert } from '../../../shared/team/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { createStore } from '../../workbench/store.ts'
import type { AlertWork, WorkParts } from './alert-actions.ts'

export interface AlertProgress {
  /** The key of the action that runs. */
  running?: string
  failure?: { message: string; action: string }
  /** The alert was settled, and goes with the next state of the team. */
  isLeaving?: true
}

/** Runs the work on alerts, one action at a time for each, and tells how far it is by alert id. */
export function createAlertDesk(parts: WorkParts & { announce: (text: string) => void }) {
  const state = createStore<{ progress: Readonly<Record<string, AlertProgress>> }>({ progress: {} })

  function put(id: string, progress: AlertProgress): void {
    state.set({ progress: { ...state.get().progress, [id]: progress } })
  }

  return {
    state,
    async run({ id }: TeamAlert, action: AlertWork): Promise<void> {
      const { running, isLeaving } = state.get().progress[id] ?? {}
      if (running || isLeaving) return
      put(id, { running: action.key })
      try {
        parts.announce(await action.run(parts))
        put(id, action.settles ? { isLeaving: true } : {})
      } catch (error) {
        put(id, { failure: { message: errorMessage(error), action: action.key } })
      }
    },
    /** Forgets alerts that are no more: one that comes back is a new one. */
    alertsChanged(alerts: readonly TeamAlert[]): void {
      const ids = new Set(alerts.map(({ id }) => id))
      const kept = Object.entries(state.get().progress).filter(([id]) => ids.has(id))
      state.set({ progress: Object.fromEntries(kept) })
    },
  }
}
