export type CoreSource = 'env' | 'sibling' | 'legacy' | 'local' | 'local-fallback'

export interface CoreConnectionStatus {
  ok: true
  coreRoot: string
  source: CoreSource
  /** False while the app works on the starter Core of its own. */
  connected: boolean
  warning: string
  /** The operator's Core, when it isn't there at the moment. */
  missingRoot: string | null
  /** The Core that the next start takes in place of this one. */
  nextRoot: string | null
}

export type CoreChoice =
  | { ok: true; coreRoot: string; needsRestart: boolean }
  | { ok: false; canceled: true }
  | { ok: false; error: string; canceled?: undefined }
