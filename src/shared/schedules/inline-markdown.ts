/** The pieces of a text that stand in backticks. */
export function codeIn(text: string): string[] {
  // Odd pieces are those between two backticks; the last piece has no closing one.
  return text.split('`').filter((_, index, pieces) => index % 2 === 1 && index < pieces.length - 1)
}

/** The plain text of a registry cell: without code marks, bold marks and link targets. */
export function stripMd(text: string | null | undefined): string {
  return (text ?? '')
    .replaceAll('`', '')
    .replaceAll('**', '')
    .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
}
