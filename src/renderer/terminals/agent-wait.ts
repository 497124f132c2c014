import { readScreen } from './screen-copies.ts'

/** Between two lines, also while the agent works: it takes in what is typed there. */
const PROMPT = /^─{3}.*\n❯.*\n(?: {2}.*\n)*─{3}/m
/** Any key may decide it, and so may the end of a text that was meant for the agent. */
const QUESTION = /\b(?:enter\s+to\s+(?:confirm|select)|esc\s+to\s+(?:cancel|decline|exit))\b/i

/** What `claude` waits for, as far as its screen tells. */
export function agentWait(screen: string): 'prompt' | 'question' | null {
  if (PROMPT.test(screen)) return 'prompt'
  return QUESTION.test(screen) ? 'question' : null
}

/** A session that this page can't see may well take text. */
export async function waitOfSession(sessionId: string): Promise<ReturnType<typeof agentWait>> {
  const screen = await readScreen(sessionId)
  return screen === undefined ? 'prompt' : agentWait(screen)
}
