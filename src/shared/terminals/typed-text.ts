/** What the app types into a terminal for the operator. */

/** Quotes a text as one word for a POSIX shell, whatever it holds. */
export function shellQuote(word: string): string {
  return `'${word.replaceAll("'", "'\\''")}'`
}

const POSIX_SHELLS = ['sh', 'bash', 'dash', 'ash', 'zsh', 'ksh', 'mksh']

/**
 * Quotes a text as one word for the shell with this program. Null for a shell in which a quoted text
 * could still run something.
 */
export function quoteForShell(shell: string, word: string): string | null {
  const name = shell.slice(shell.lastIndexOf('/') + 1)
  if (POSIX_SHELLS.includes(name)) return shellQuote(word)
  return name === 'fish' ? `'${word.replace(/[\\']/g, '\\$&')}'` : null
}

/** Quotes stop no control character: one could end the line, or cut it and run the rest. */
export function isTypeable(text: string): boolean {
  return !/\p{Cc}/u.test(text)
}

/** Takes out control characters, which a program may take for keys. Line feeds and tabs are text. */
export function withoutControls(text: string): string {
  return text.replace(/\r\n?/g, '\n').replace(/[^\P{Cc}\t\n]/gu, '')
}
