import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { createRequire } from 'node:module'
import { execFile, NODE_BIN, runAsNodeEnv } from '../application/programs/processes.ts'

/** Seals text so that only this user's login keychain can open it again. */
export interface CredentialEncryption {
  seal(text: string): Buffer
  /** Fails for bytes that were sealed elsewhere or changed since. */
  open(sealed: Buffer): string
}

/** Long enough to answer the system's question for the keychain's password. */
const KEYCHAIN_TIMEOUT_MS = 30_000

/**
 * Prints the data key, making one when the keychain holds none. A locked keychain blocks the call
 * until somebody answers, so it is made in a process that can be ended. Without a keychain service
 * Linux would offer the kernel's keyring, which forgets everything at a restart.
 */
const READ_DATA_KEY = `
const { Entry } = require(process.argv[1])
const entry = new Entry('Orrelin OS', 'credentials-data-key', { linux: { store: 'secret-service' } })
if (!entry.getPassword()) {
  entry.setPassword(require('node:crypto').randomBytes(32).toString('base64'))
}
process.stdout.write(entry.getPassword())
`

let keychain: Promise<CredentialEncryption | null> | undefined

/** Asked for on first use and once a run. Null where no keychain can be reached. */
export function keychainEncryption(): Promise<CredentialEncryption | null> {
  keychain ??= openKeychain()
  return keychain
}

async function openKeychain(): Promise<CredentialEncryption | null> {
  try {
    const library = createRequire(import.meta.url).resolve('@napi-rs/keyring')
    const { ok, stdout } = await execFile(NODE_BIN, ['-e', READ_DATA_KEY, library], {
      env: runAsNodeEnv(),
      timeout: KEYCHAIN_TIMEOUT_MS,
      killSignal: 'SIGKILL',
    })
    const key = Buffer.from(stdout, 'base64')
    return ok && key.length === 32 ? encryptionWithKey(key) : null
  } catch {
    return null
  }
}

const NONCE_BYTES = 12
const TAG_BYTES = 16

/** The sealed bytes are nonce, tag and cipher text. */
export function encryptionWithKey(key: Buffer): CredentialEncryption {
  return {
    seal(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', key, nonce)
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), body])
    },
    open(sealed) {
      const nonce = sealed.subarray(0, NONCE_BYTES)
      const tag = sealed.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES)
      const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES })
      decipher.setAuthTag(tag)
      const body = sealed.subarray(NONCE_BYTES + TAG_BYTES)
      return Buffer.concat([decipher.update(body), decipher.final()]).toString('utf8')
    },
  }
}
