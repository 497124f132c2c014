/**
 * The one source of the page's content policy: sent as a header and written into both shell
 * documents by the build. The graph document is served from an origin of its own, named here
 * because Chromium frames no private scheme.
 */
export const RENDERER_CSP =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:; connect-src 'self' http://127.0.0.1:* ws://127.0.0.1:*; frame-src 'self' qov-constellation: https://qov-constellation.localhost; object-src 'none'; base-uri 'none'; form-action 'none'"
