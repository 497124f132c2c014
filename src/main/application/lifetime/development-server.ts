/**
 * Where the page comes from while it is being worked on. A released app takes it from nowhere
 * else than its own files, and nobody takes it from another machine.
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
