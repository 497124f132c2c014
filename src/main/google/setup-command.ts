import { join } from 'node:path'
import type { GoogleSetup } from '../../shared/google.ts'
import { shellQuote } from '../../shared/terminals/typed-text.ts'
import { NODE_BIN } from '../application/programs/processes.ts'
import { missingClient } from './own-client.ts'

/** Variables for the place and owner of the mailbox, which the operator's own terminals may lack. */
const PLACES = [
  'ORRELIN_MAIL_DIR',
  'ORRELIN_CREDS_DIR',
  'TAMBLOR_CREDS_DIR',
  'ORRELIN_GMAIL_USER',
  'ORRELIN_GOOGLE_API',
]

/** Read anew each time: the operator may have saved the client a moment ago. */
export function googleSetup(appRoot: string): GoogleSetup {
  const missing = missingClient()
  return { setupCommand: googleSetupCommand(appRoot), ...(missing && { missingClient: missing }) }
}

/** The command that connects mail and calendar, ready to be run in a terminal of this machine. */
export function googleSetupCommand(appRoot: string, environment = process.env): string {
  const given = PLACES.filter((name) => environment[name])
  const script = join('scripts', 'mail-setup-oauth.cjs')
  if (process.platform === 'win32') {
    const settings = given.map((name) => `set "${name}=${environment[name]}" && `).join('')
    return `cd /d "${appRoot}" && ${settings}"${NODE_BIN}" ${script}`
  }
  const settings = given.map((name) => `${name}=${shellQuote(environment[name]!)} `).join('')
  return `cd ${shellQuote(appRoot)} && ${settings}${shellQuote(NODE_BIN)} ${script}`
}
