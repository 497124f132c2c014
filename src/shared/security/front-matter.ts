/** The fields between the two lines of dashes that a Markdown document may begin with. */
const FRONT_MATTER = /^\uFEFF?---\r?\n(?:[\s\S]*?\n)??---/

/** The text of the block with both its marks; null when the document has none. */
export function frontMatterOf(document: string): string | null {
  return FRONT_MATTER.exec(document)?.[0] ?? null
}

/** Of several lines with the same name the last counts. One without a value gives undefined. */
export function readFrontMatter(document: string): Record<string, string | undefined> {
  const lines = (frontMatterOf(document) ?? '').split(/\r?\n/)
  const fields = lines.flatMap((line) => {
    const [, key, value] = /^([A-Za-z_]+):\s*(.*)$/.exec(line) ?? []
    return key ? [[key, value?.trim() || undefined]] : []
  })
  return Object.fromEntries(fields)
}
