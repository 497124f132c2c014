import type { SchemeResponse } from '../../host/api.ts'
import { CONSTELLATION_SCHEME } from '../../shared/constellation/document-url.ts'
import { constellationRevision } from './revision.ts'

const MAX_DOCUMENTS = 16

/** Lets a document run what is written into it, and reach nothing. */
export const CONSTELLATION_CSP =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; connect-src 'none'; base-uri 'none'; form-action 'none'"

const EXPIRED_PAGE = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Expired</title>
<style>body{display:grid;place-items:center;height:100vh;margin:0;background:#080a0f;color:#aeb6c6;font:13px system-ui,sans-serif}</style>
<p>Constellation document expired. Reload Orrelin OS.</p></html>`

/** Holds the newest graph documents for the frames that show them. */
export function createConstellationDocuments(now: () => number = Date.now) {
  /** The documents by URL, the first stored first. */
  const constellationDocuments = new Map<string, string>()
  /** From tag and revision to the URL that has them. */
  const constellationDocumentUrls = new Map<string, string>()

  function evictOldest(): void {
    const [oldest] = constellationDocuments.keys()
    constellationDocuments.delete(oldest!)
    for (const [key, url] of constellationDocumentUrls) {
      if (url === oldest) constellationDocumentUrls.delete(key)
    }
  }

  return {
    /** Unchanged content keeps its URL, so that the frame around it isn't loaded again. */
    constellationDocumentUrl(
      fileTag: string,
      html: string,
      revision = constellationRevision(html),
    ): string {
      const tag = safeTag(fileTag)
      const key = `${tag}:${revision}`
      const known = constellationDocumentUrls.get(key)
      if (known && constellationDocuments.has(known)) return known

      const stamp = now().toString(36)
      const url = `${CONSTELLATION_SCHEME}://kelvo-os-constellation-${tag}/${stamp}-${revision}.html`
      constellationDocuments.set(url, html)
      constellationDocumentUrls.set(key, url)
      if (constellationDocuments.size > MAX_DOCUMENTS) evictOldest()
      return url
    },

    /** Answers the frame that loads a document. */
    respond(url: string): SchemeResponse {
      const html = constellationDocuments.get(url.replace(/[?#].*$/s, ''))
      return {
        status: html === undefined ? 404 : 200,
        headers: {
          'content-type': 'text/html; charset=utf-8',
          'cache-control': 'no-store',
          'content-security-policy': CONSTELLATION_CSP,
        },
        body: html ?? EXPIRED_PAGE,
      }
    },
  }
}

/** The tag with only what a host name can hold. */
function safeTag(fileTag: string): string {
  const tag = fileTag
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
  return tag || 'default'
}
