import { join } from 'node:path'
import { text } from '../../shared/values.ts'
import { readText } from '../application/storage/files.ts'
import { credExists } from '../workspaces/credentials.ts'

/**
 * Whether this installation holds the credential of a service, by the service's id. The credential
 * itself is never answered. Services without a row here are declared by the page alone.
 */
const INTEGRATION_DETECTORS = new Map<string, (credentials: string) => boolean>([
  [
    'heyreach',
    (credentials) =>
      credExists(join(credentials, 'heyreach.json')) ||
      envVarHasValue(join(credentials, '.env'), 'HEYREACH_API_KEY'),
  ],
])

/** Which of these services are connected. Without ids, all that can be checked. */
export function detectIntegrationStatus(
  credentials: string,
  ids: unknown,
): Record<string, boolean> {
  const wanted = Array.isArray(ids) && ids.length > 0 ? ids.map(text) : INTEGRATION_DETECTORS.keys()
  const status: Record<string, boolean> = {}
  for (const id of wanted) {
    const isConnected = INTEGRATION_DETECTORS.get(id)
    if (isConnected) status[id] = isConnected(credentials)
  }
  return status
}

/** Whether an `.env` file gives a variable a value. The first line of that name decides. */
function envVarHasValue(file: string, name: string): boolean {
  const line = (readText(file) ?? '')
    .split('\n')
    .find((entry) => entry.includes('=') && entry.split('=', 1)[0]!.trim() === name)
  const value = line?.slice(line.indexOf('=') + 1).trim() ?? ''
  return value.replace(/^["']/, '').replace(/["']$/, '') !== ''
}
