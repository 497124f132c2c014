/** What a terminal shows, as text that paints it again in another one of that size. */
export interface ScreenCopy {
  text: string
  cols: number
  rows: number
  /** The last event that it includes. */
  seq: number
  /** Where the session started. */
  folder?: string
}

const panes = new Map<string, () => Promise<ScreenCopy>>()

/** The main process keeps no output that a page has read, so panes of one page help each other. */
export function offerScreenCopies(sessionId: string, copy: () => Promise<ScreenCopy>): () => void {
  panes.set(sessionId, copy)
  return () => {
    if (panes.get(sessionId) === copy) panes.delete(sessionId)
  }
}

export async function copyScreen(sessionId: string): Promise<ScreenCopy | undefined> {
  return panes.get(sessionId)?.()
}
