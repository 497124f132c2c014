/** Sessions whose tab is being rebuilt in another dock: the pane that goes must leave them running. */
export const HELD_TERMINAL_SESSIONS = new Set<string>()

export function holdTerminalSession(id: string | null | undefined): void {
  if (id) HELD_TERMINAL_SESSIONS.add(id)
}

export function releaseTerminalSession(id: string | null | undefined): void {
  if (id) HELD_TERMINAL_SESSIONS.delete(id)
}

export function isTerminalSessionHeld(id: string | null | undefined): boolean {
  return !!id && HELD_TERMINAL_SESSIONS.has(id)
}

/** What the old pane of a held session showed, for the new one to begin with. */
const screens = new Map<string, string>()

export function leaveTerminalScreen(id: string, screen: string): void {
  screens.set(id, screen)
}

export function takeTerminalScreen(id: string): string {
  const screen = screens.get(id) ?? ''
  screens.delete(id)
  return screen
}
