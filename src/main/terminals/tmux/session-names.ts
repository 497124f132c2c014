/** A server of the app's own: the operator's sessions are never listed, attached or ended. */
export const TMUX_SOCKET = 'orrelin-os'
const SESSION_PREFIX = 'qov-'

export function toTmuxName(sessionId: string): string {
  return SESSION_PREFIX + sessionId.replace(/[^A-Za-z0-9]/g, '').slice(0, 32)
}

/**
 * The name that a session of an earlier run has. Null for an id that no session can have had: cut to
 * fit, it would name somebody else's.
 */
export function survivorName(sessionId: string): string | null {
  const name = toTmuxName(sessionId)
  return sessionId !== '' && name === SESSION_PREFIX + sessionId ? name : null
}

/** tmux takes a bare target for the beginning of a name, or for a pattern. */
export function exactTarget(name: string): string {
  return `=${name}`
}
