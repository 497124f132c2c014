/** What a terminal shows, as text that paints it again in another one of that size. */
export interface ScreenCopy extends ScreenSize {
  text: string
  /** The last event that it includes. */
  seq: number
  /** Where the session started. */
  folder?: string
}

interface ScreenSize {
  cols: number
  rows: number
}

/** Both resolve once everything that arrived is drawn. */
interface DrivingPane {
  copy(): Promise<ScreenCopy>
  /** The last screenful, as plain text. */
  read(): Promise<string>
}

const panes = new Map<string, DrivingPane>()
const sizeListeners = new Map<string, Set<(size: ScreenSize) => void>>()

/** The main process keeps no output that a page has read, so panes of one page help each other. */
export function offerScreenCopies(sessionId: string, pane: DrivingPane): () => void {
  panes.set(sessionId, pane)
  return () => {
    if (panes.get(sessionId) === pane) panes.delete(sessionId)
  }
}

export async function copyScreen(sessionId: string): Promise<ScreenCopy | undefined> {
  return panes.get(sessionId)?.copy()
}

export async function readScreen(sessionId: string): Promise<string | undefined> {
  return panes.get(sessionId)?.read()
}

/** Tells mirrors the size of the pane that drives the session: its programs lay text out for that. */
export function tellScreenSize(sessionId: string, size: ScreenSize): void {
  for (const listener of sizeListeners.get(sessionId) ?? []) listener(size)
}

export function watchScreenSize(
  sessionId: string,
  listener: (size: ScreenSize) => void,
): () => void {
  const listeners = sizeListeners.get(sessionId) ?? new Set()
  sizeListeners.set(sessionId, listeners.add(listener))
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) sizeListeners.delete(sessionId)
  }
}
