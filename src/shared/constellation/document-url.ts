/** Graph documents are pages of this scheme, with a content policy of their own. */
export const CONSTELLATION_SCHEME = 'qov-constellation'

/** The part of a graph's URL that changes exactly when its content does; null for other URLs. */
export function revisionFromDocumentUrl(url: string): string | null {
  return /-([0-9a-f]{10})\.html$/i.exec(url)?.[1]?.toLowerCase() ?? null
}

/**
 * The address by which a frame loads a graph document, since Chromium frames no private scheme.
 * `place` is where the operator was in the document before: the graph begins there.
 */
export function frameAddress(documentUrl: string, place = ''): string {
  const address = documentUrl.replace(
    `${CONSTELLATION_SCHEME}://`,
    `https://${CONSTELLATION_SCHEME}.localhost/`,
  )
  return place ? `${address}#${encodeURIComponent(place)}` : address
}
