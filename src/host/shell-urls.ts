/** Which addresses belong to the app's own page. Everything else stays outside its windows. */

const SHELL_ORIGIN = 'https://orrelin-os.localhost'

export interface Shell {
  /** Scheme, host and port. */
  origin: string
  /** The main window's document. */
  url: string
  isDevelopment: boolean
}

export function shellAt(developmentServerUrl?: string): Shell {
  if (!developmentServerUrl)
    return { origin: SHELL_ORIGIN, url: `${SHELL_ORIGIN}/index.html`, isDevelopment: false }
  const url = new URL(developmentServerUrl)
  return { origin: url.origin, url: url.href, isDevelopment: true }
}

export function isShellUrl(shell: Shell, target: string): boolean {
  const url = parseUrl(target)
  if (url?.origin !== shell.origin) return false
  return shell.isDevelopment || url.pathname === '/index.html'
}

/** A blank document holds nothing and reaches nothing, so a window may pass through one. */
export function isAllowedRendererNavigation(shell: Shell, target: string): boolean {
  return target === '' || target === 'about:blank' || isShellUrl(shell, target)
}

export function isAllowedPopoutUrl(shell: Shell, target: string): boolean {
  const url = parseUrl(target)
  if (url?.origin !== shell.origin) return false
  return shell.isDevelopment
    ? url.pathname.endsWith('/popout.html')
    : url.pathname === '/popout.html'
}

/**
 * Chromium lets no program add a scheme, so `name://host/path` is reached as
 * `https://name.localhost/host/path`.
 */
export const schemeOrigin = (scheme: string): string => `https://${scheme}.localhost`

export function privateUrl(
  target: string,
  schemes: Iterable<string>,
): { scheme: string; url: string } | undefined {
  const { origin, href } = parseUrl(target) ?? {}
  for (const scheme of schemes)
    if (schemeOrigin(scheme) === origin)
      return { scheme, url: `${scheme}://${href!.slice(origin.length + 1)}` }
  return undefined
}

/** Only web addresses: a blob's address bears its maker's origin but holds whatever it likes. */
function parseUrl(text: string): URL | undefined {
  const url = URL.canParse(text) ? new URL(text) : undefined
  return url && /^https?:$/.test(url.protocol) ? url : undefined
}
