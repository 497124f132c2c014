import { createServer } from 'node:net'

/**
 * Takes connections and never says a word. A window that starts with the page's own address waits
 * here until the host, which answers for that address, has reached it.
 */
export function openSilentPort(): Promise<number> {
  const server = createServer((socket) => socket.on('error', () => {}).resume())
  server.unref()
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => {
      const address = server.address()
      if (address && typeof address === 'object') resolve(address.port)
    })
  })
}
