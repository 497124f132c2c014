import { chmodSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { text } from '../../../shared/values.ts'
import { readJsonRecord, writeJson } from '../../application/storage/files.ts'
import { credentialsFolder } from '../../application/storage/user-folders.ts'
import { createGoogleClient, type GoogleClient } from '../../google/client.ts'
import { credentialsPath, readClient } from '../../google/own-client.ts'
import type { Outcome } from './folder.ts'

/** To read and label, to send, and to manage labels: neither to delete for good nor to change settings. */
export const SCOPES = ['gmail.modify', 'gmail.send', 'gmail.labels'].map(
  (name) => `https://www.googleapis.com/auth/${name}`,
)
const DEFAULT_USER = 'dovan'

/** Null for a name that can't be part of a file name. */
function normalizeUser(user = process.env.ORRELIN_GMAIL_USER || DEFAULT_USER) {
  const name = user.toLowerCase()
  return /^[a-z][a-z0-9_-]{0,31}$/.test(name) ? name : null
}

export function tokenPath(user?: string): string | null {
  const name = normalizeUser(user)
  return name && join(credentialsFolder(), `${name}-gmail-token.json`)
}

/** Whether the Google client and the mailbox's token are there. The token itself isn't read. */
export function authState({ user }: { user?: string } = {}) {
  const path = tokenPath(user)
  const tokenExists = path !== null && existsSync(path)
  const clientConfigured = readClient() !== null
  return {
    available: tokenExists && clientConfigured,
    user: normalizeUser(user),
    tokenPath: path,
    tokenExists,
    credentialsPath: credentialsPath(),
    clientConfigured,
    scopesExpected: [...SCOPES],
  }
}

export interface Gmail {
  request: (
    path: string,
    request?: Parameters<GoogleClient['request']>[2],
  ) => ReturnType<GoogleClient['request']>
  /** The address of the mailbox, as far as the token tells it. */
  email: string | null
}

export function getGmailClient({ user }: { user?: string } = {}): Outcome<{ gmail: Gmail }> {
  const refused = (error: string) => ({ ok: false, error }) as const
  const path = tokenPath(user)
  if (!path) return refused('bad-user')
  const client = readClient()
  if (!client) return refused('no-client-creds')
  if (!existsSync(path)) return refused('no-creds')
  const token = readJsonRecord(path)
  if (!token?.refresh_token && !token?.access_token) return refused('bad-token')
  if (!token.refresh_token && token.expiry_date && Number(token.expiry_date) < Date.now()) {
    return refused('token-expired-no-refresh')
  }
  const google = createGoogleClient(client, token, (fields) => {
    try {
      saveToken(path, fields, token)
    } catch {
      // The renewed token couldn't be saved. It serves this run, and the next one renews the old again.
    }
  })
  return {
    ok: true,
    gmail: {
      request: (path, request) => google.request('gmail', `/users/me${path}`, request),
      email: text(token.email) || null,
    },
  }
}

/**
 * Lays the fields over what the file holds by now, as other scripts renew the same token. `known`
 * stands in for what can't be read.
 */
export function saveToken(path: string, fields: object, known: object = {}): void {
  // Writing would keep the mode of an existing file, which others may be able to read.
  if (existsSync(path)) chmodSync(path, 0o600)
  writeJson(path, { ...known, ...readJsonRecord(path), ...fields }, 0o600)
}
