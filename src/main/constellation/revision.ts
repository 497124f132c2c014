import { createHash } from 'node:crypto'

export interface BuiltDocument {
  html: string
  revision: string
}

/** A document's hash, the same for documents that differ in nothing but the time they were built. */
export function constellationRevision(html = ''): string {
  const lasting = html.replace(/("generatedAtMs"\s*:\s*)\d+/g, '$1<volatile>')
  return createHash('sha256').update(lasting).digest('hex').slice(0, 10)
}

export function withRevision(html: string): BuiltDocument {
  return { html, revision: constellationRevision(html) }
}
