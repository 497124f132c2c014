/**
 * The notes to save when `text` was made from `base`. Whatever somebody else has written meanwhile
 * stays above it: both texts are worth having.
 */
export function mergedNotes(base: unknown, stored: string, text: string): string {
  if (base === stored || text === stored) return text
  return [stored, text].filter(Boolean).join('\n\n')
}
