/** Lower-case words joined by hyphens, for ids: whatever is neither a to z nor a digit parts them. */
export function hyphenate(text: string): string {
  return joinWords(text, /[^a-z0-9]+/g)
}

/**
 * What names are compared by: lower-case words joined by hyphens, with letters of every script, however
 * their accents are stored.
 */
export function nameKey(name: string): string {
  return joinWords(name.normalize('NFC'), /[^\p{L}\p{M}\p{N}]+/gu)
}

function joinWords(text: string, between: RegExp): string {
  return text.toLowerCase().replace(between, '-').replace(/^-|-$/g, '')
}
