/** Words of every script, however their accents are stored. */
export function capitalizeWords(text: string): string {
  return text.replace(/(?<![\p{L}\p{M}\p{N}_])\p{Ll}/gu, (letter) => letter.toUpperCase())
}
