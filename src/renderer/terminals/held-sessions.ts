/** Sessions whose tab is being rebuilt in another dock: the pane that goes must leave them running. */
const HELD_TERMINAL_SESSIONS = new Set<string>()

export function holdTerminalSession(id: string | null | undefined): void {
  if (id) HELD_TERMINAL_SESSIONS.add(id)
}

export function releaseTerminalSession(id: string | null | undefined): void {
  if (id) HELD_TERMINAL_SESSIONS.delete(id)
}

export function isTerminalSessionHeld(id: string | null | undefined): boolean {
  return !!id && HELD_TERMINAL_SESSIONS.has(id)
}
