import { join } from 'node:path'
import { record, text } from '../../shared/values.ts'
import { readJson, readText } from '../application/storage/files.ts'

/** Where the team's database is. Nothing here turns off encryption or the check of its server. */
export interface DatabaseSettings {
  host: string
  port: number
  user?: string
  password?: string
  database?: string
  /** The one authority that may vouch for the server; without it, those that Node trusts. */
  authority?: string
}

/** There is no database to ask, or its address is of no use. */
export class DatabaseNotConfigured extends Error {}

interface SettingsPlaces {
  /** The operator's credentials folder. */
  credentials: string
  /** May hold an authority that was shipped with the app. */
  shipped: string
  environment?: NodeJS.ProcessEnv
}

const URL_NAMES = ['POSTGRES_URL_NON_POOLING', 'POSTGRES_URL'] as const
const AUTHORITY_FILE = 'supabase-ca.pem'

export function findDatabaseSettings({
  credentials,
  shipped,
  environment = process.env,
}: SettingsPlaces): DatabaseSettings {
  const fromEnvironment = ['ORRELIN_PG_URL', ...URL_NAMES].map((name) => environment[name])
  const url = fromEnvironment.find(Boolean)
  if (url) return { ...readAddress(url), authority: pinnedCaCert([credentials, shipped]) }

  const file = environment.ORRELIN_SUPABASE_CREDS || join(credentials, 'orrelin-supabase.json')
  const stored = record(readJson(file))
  const storedUrl = ['pgUrl', ...URL_NAMES].map((name) => text(stored[name])).find(Boolean)
  if (!storedUrl) {
    throw new DatabaseNotConfigured(
      'no Postgres URL (set ORRELIN_PG_URL / POSTGRES_URL_NON_POOLING / POSTGRES_URL)',
    )
  }
  const authority = certificate(text(stored.caCert)) ?? pinnedCaCert([credentials, shipped])
  return { ...readAddress(storedUrl), authority }
}

/**
 * Takes only these parts out of the URL: its other parameters could switch off the encryption or
 * the check of the server. The URL holds a password, so no message may show it.
 */
function readAddress(url: string): DatabaseSettings {
  try {
    const { hostname, port, username, password, pathname } = new URL(url.trim())
    if (!hostname) throw new Error('no host')
    return {
      host: hostname.replace(/^\[(.*)\]$/, '$1'),
      port: Number(port) || 5432,
      user: decodeURIComponent(username) || undefined,
      password: decodeURIComponent(password) || undefined,
      database: decodeURIComponent(pathname.slice(1)) || undefined,
    }
  } catch {
    throw new DatabaseNotConfigured(
      'the Postgres URL cannot be read; it should be postgres://user:password@host/database',
    )
  }
}

function pinnedCaCert(folders: string[]): string | undefined {
  return folders
    .map((folder) => certificate(readText(join(folder, AUTHORITY_FILE)) ?? ''))
    .find(Boolean)
}

function certificate(pem: string): string | undefined {
  return /-----BEGIN CERTIFICATE-----.+-----END CERTIFICATE-----/s.test(pem) ? pem : undefined
}
