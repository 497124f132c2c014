import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { startGoogleStandIn } from '../../../../stand-ins/google.ts'
import { temporaryFolder } from '../../application/test-folder.ts'

/** For tests: a mailbox with its provider, and a place on this machine for it. */
export async function createMailWorld(files: Record<string, string> = {}) {
  const google = await startGoogleStandIn()
  const credentials = temporaryFolder({
    'credentials.json': JSON.stringify({ gmail: { clientId: 'id', clientSecret: 'secret' } }),
    'dovan-gmail-token.json': JSON.stringify({ access_token: 'token-0', refresh_token: 'again' }),
  })
  const folder = join(temporaryFolder({ ...files }), 'mail')
  const environment = {
    ORRELIN_GOOGLE_API: google.address,
    ORRELIN_CREDS_DIR: credentials,
    ORRELIN_MAIL_DIR: folder,
    ORRELIN_GMAIL_USER: '',
  }
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    google.stop()
  })
  return { google, mailbox: google.mail, credentials, folder, environment }
}
