/**
 * What a search compares, on both sides: case doesn't count, nor whether an accent is joined to its
 * letter, as keyboards write it, or stands apart, as macOS keeps it in the names of files.
 */
export function searchForm(text: string): string {
  // The Turkish capital of "i" would keep its dot apart.
  return text.normalize().toLowerCase().replaceAll('i\u0307', 'i')
}
