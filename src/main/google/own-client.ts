/*
 * Finds the operator's own client in the credentials folder and tells whether it is still lacking.
 * The file is read at every call, so a client saved meanwhile counts at once.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { MissingGoogleClient } from '../../shared/google.ts'
import { readJsonRecord } from '../application/storage/files.ts'
import { credentialsFolder } from '../application/storage/user-folders.ts'
import type { OAuthClient } from './client.ts'
import { CLIENT_FILE, mailClient } from './client-block.ts'

export function credentialsPath(): string {
  return join(credentialsFolder(), CLIENT_FILE)
}

/** The client that the operator made at the provider's console. Null until there is one. */
export function readClient(): OAuthClient | null {
  return mailClient(readJsonRecord(credentialsPath()) ?? {})
}

export function missingClient(): MissingGoogleClient | null {
  const file = credentialsPath()
  // `exists` tells a file without a usable client from no file.
  return readClient() ? null : { file, exists: existsSync(file) }
}
