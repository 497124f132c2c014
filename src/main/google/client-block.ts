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
  const clients = [...named, credentials].flatMap((block) => readBlock(block) ?? [])
  const client = clients.find(({ clientId }) => clientId === issuedTo) ?? clients[0]
  if (!client) throw new Error(`${CLIENT_FILE} names no client`)
  return client
}

/**
 * Mail's own client, or else the calendar's, or the one that the whole file is. Null when the first
 * that is named lacks its secret: another one can't renew the token of mail.
 */
export function mailClient(credentials: Record<string, unknown>): OAuthClient | null {
  const named = KNOWN_BLOCKS.map((name) => credentials[name]).find(Boolean)
  return readBlock(named ?? credentials)
}

/** The flat shape, or what the provider's console lets one download. Null when half of it is missing. */
function readBlock(value: unknown): OAuthClient | null {
  const block = record(value)
  const { client_id, clientId, client_secret, clientSecret } =
    [block.installed, block.web].find(isRecord) ?? block
  const client = {
    clientId: text(client_id) || text(clientId),
    clientSecret: text(client_secret) || text(clientSecret),
  }
  return client.clientId && client.clientSecret ? client : null
}
