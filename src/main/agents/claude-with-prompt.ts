import { shellQuote } from '../../shared/terminals/typed-text.ts'

/** A command to type into a terminal. The shell reads the prompt from its file, however long it is. */
export function claudeWithPrompt(promptFile: string): string {
  return `claude --append-system-prompt "$(cat ${shellQuote(promptFile)})"`
}
