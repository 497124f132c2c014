import type { KelvoOS } from '../shared/channels/bridge.ts'

declare global {
  interface Window {
    /** Published by the main process before any page script runs. Torn-out windows have none. */
    readonly kelvoOS: KelvoOS
  }
}

export const kelvoOS = window.kelvoOS
