/** The id that a saved transcript gets from its terminal session. */
export function transcriptId(sessionId: string): string {
  return `session_${sessionId.slice(0, 8)}`
}
