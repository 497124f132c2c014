import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'

/**
 * Takes connections and never says a word. A window that starts with the page's own address waits
 * here until the host, which answers for that address, has reached it.
 */
export async function openSilentPort(): Promise<number> {
  const server = createServer((socket) => socket.on('error', () => {}).resume())
  server.unref()
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}
