import { readScreen } from './screen-copies.ts'

/** The agent's prompt, between two drawn lines. It takes text also while the agent works. */
const PROMPT = /^─{3}.*\n❯.*\n(?: {2}.*\n)*─{3}/m
/** Shown with a question, which any key may decide: so may the Enter behind a text for the agent. */
const QUESTION = /\b(?:enter\s+to\s+(?:confirm|select)|esc\s+to\s+(?:cancel|decline|exit))\b/i

/** What `claude` waits for, as far as its screen tells. */
export function agentWait(screen: string): 'prompt' | 'question' | null {
  if (PROMPT.test(screen)) return 'prompt'
  return QUESTION.test(screen) ? 'question' : null
}

/** What a session's agent waits for. One that no pane of the page shows counts as ready for text. */
export async function waitOfSession(sessionId: string): Promise<ReturnType<typeof agentWait>> {
  const screen = await readScreen(sessionId)
  return screen === undefined ? 'prompt' : agentWait(screen)
}
