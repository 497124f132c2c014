import { isRecord, record, text } from '../../shared/values.ts'
import type { OAuthClient } from './client.ts'

export const CLIENT_FILE = 'credentials.json'
const KNOWN_BLOCKS = [
  'gmail',
  'googleGmail',
  'googleCalendar',
  'googleTasks',
  'google_tasks',
  'tasks',
]

/**
 * The client that a token was issued to, since no other can renew it. Where that isn't told, the
 * first of the preferred blocks, of all that are known, or of the whole file.
 */
export function clientBlock(
  credentials: Record<string, unknown>,
  preferred: readonly string[],
  issuedTo?: unknown,
): OAuthClient {
  const named = [...preferred, ...KNOWN_BLOCKS].map((name) => credentials[name])
  const clients = [...named, credentials]
    .map(readBlock)
    .filter(({ clientId, clientSecret }) => clientId && clientSecret)
  const client = clients.find(({ clientId }) => clientId === issuedTo) ?? clients[0]
  if (!client) throw new Error(`${CLIENT_FILE} names no client`)
  return client
}

/** The flat shape, or what the provider's console lets one download. */
function readBlock(value: unknown): OAuthClient {
  const block = record(value)
  const { client_id, clientId, client_secret, clientSecret } =
    [block.installed, block.web].find(isRecord) ?? block
  return {
    clientId: text(client_id) || text(clientId),
    clientSecret: text(client_secret) || text(clientSecret),
  }
}
