/**
 * The development server, from which the page is loaded while it is worked on. A released app loads
 * its own files alone, and no server on another machine is accepted.
 */
export function developmentServerUrl(isPackaged: boolean, value: string | undefined) {
  if (!value) return undefined
  if (isPackaged) {
    console.warn('[orrelin-os] Ignoring KELVO_OS_DEV_SERVER_URL in packaged app.')
    return undefined
  }
  if (!URL.canParse(value)) {
    console.warn('[orrelin-os] Ignoring invalid KELVO_OS_DEV_SERVER_URL.')
    return undefined
  }
  const { protocol, hostname } = new URL(value)
  const isLocal = hostname === '127.0.0.1' || hostname === 'localhost'
  return isLocal && /^https?:$/.test(protocol) ? value : undefined
}
