/** The plain text of a registry cell: without code marks, bold marks and link targets. */
export function stripInlineMarkdown(text: string | null | undefined): string {
  return (text ?? '')
    .replaceAll('`', '')
    .replaceAll('**', '')
    .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
}
