import { chmodSync, existsSync, statSync } from 'node:fs'
import { basename } from 'node:path'
import { isRecord } from '../../shared/values.ts'
import { writeFileAtomically } from '../application/storage/files.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { type CredentialEncryption, keychainEncryption } from './keychain.ts'

/** Names the way of sealing; an envelope that names another one can't be opened. */
const ENVELOPE_FORMAT = 'orrelin-keychain-aes-256-gcm'
const OWNER_ONLY = 0o600
/** The mirror is written right after the plain file, so small differences say nothing. */
const SAME_WRITE_MS = 1000

interface CredentialOptions {
  /** Null where the system has no keychain. */
  encryption?: CredentialEncryption | null
  log?: (message: string) => void
  warn?: (message: string) => void
}

/**
 * The text of a credential file, or null when there is none. Each file has a sealed mirror beside
 * it. The plain file stays, since other programs read it, but only its owner may.
 */
export async function readCred(
  plainPath: string,
  options: CredentialOptions = {},
): Promise<string | null> {
  const encryption = await encryptionOf(options)
  const mirror = encPathFor(plainPath)
  if (encryption && existsSync(mirror) && !plaintextIsNewer(plainPath, mirror)) {
    try {
      return encryption.open(unwrapCipher(readRegularFileSync(mirror).toString('utf8')))
    } catch {
      warnOnce(
        options,
        mirror,
        `could not decrypt ${basename(mirror)} (keychain mismatch?) — falling back to plaintext`,
      )
    }
  }
  if (!existsSync(plainPath)) return null
  const plaintext = readRegularFileSync(plainPath).toString('utf8')
  if (encryption) {
    migrate(plainPath, plaintext, encryption, options)
  } else {
    warnOnce(
      options,
      'read without encryption',
      'OS encryption unavailable (no keychain/login keyring) — reading credentials as plaintext (unchanged legacy behavior)',
    )
  }
  return plaintext
}

/** Fails when the credential is no JSON. */
export async function readCredJson(
  plainPath: string,
  options?: CredentialOptions,
): Promise<unknown> {
  const contents = await readCred(plainPath, options)
  return contents === null ? null : JSON.parse(contents)
}

/** Writes the plain file and its mirror. A value other than text is written as JSON. */
export async function writeCred(
  plainPath: string,
  contents: unknown,
  options: CredentialOptions = {},
): Promise<{ encrypted: boolean }> {
  const encryption = await encryptionOf(options)
  const plaintext = typeof contents === 'string' ? contents : JSON.stringify(contents, null, 2)
  writePrivately(plainPath, plaintext)
  if (!encryption) {
    warnOnce(
      options,
      'write without encryption',
      'OS encryption unavailable — refreshed credential saved as plaintext only (unchanged legacy behavior)',
    )
    return { encrypted: false }
  }
  try {
    writeMirror(plainPath, plaintext, encryption)
    return { encrypted: true }
  } catch {
    warnOnce(
      options,
      plainPath,
      `could not write encrypted mirror for ${basename(plainPath)} — plaintext saved`,
    )
    return { encrypted: false }
  }
}

export function credExists(plainPath: string): boolean {
  return existsSync(encPathFor(plainPath)) || existsSync(plainPath)
}

function encPathFor(plainPath: string): string {
  return `${plainPath}.enc`
}

function wrapCipher(sealed: Buffer): string {
  return JSON.stringify({
    v: 1,
    fmt: ENVELOPE_FORMAT,
    enc: 'base64',
    data: sealed.toString('base64'),
  })
}

function unwrapCipher(envelope: string): Buffer {
  const parsed: unknown = JSON.parse(envelope)
  if (!isRecord(parsed) || parsed.fmt !== ENVELOPE_FORMAT || typeof parsed.data !== 'string') {
    throw new Error('unrecognized .enc envelope')
  }
  return Buffer.from(parsed.data, 'base64')
}

function migrate(
  plainPath: string,
  plaintext: string,
  encryption: CredentialEncryption,
  options: CredentialOptions,
): void {
  const name = basename(plainPath)
  try {
    writeMirror(plainPath, plaintext, encryption)
    tightenPerms(plainPath)
    once(`${plainPath} migrated`, () =>
      (options.log ?? console.log)(
        `[secure-creds] encrypted mirror written for ${name}; plaintext kept (other tools read it) but chmod 600 — retire the plaintext once every reader uses .enc`,
      ),
    )
  } catch {
    warnOnce(
      options,
      plainPath,
      `could not write encrypted mirror for ${name} — using plaintext this run`,
    )
  }
}

/** A mirror that can't be opened again would hide a good plain file. */
function writeMirror(plainPath: string, plaintext: string, encryption: CredentialEncryption): void {
  const envelope = wrapCipher(encryption.seal(plaintext))
  if (encryption.open(unwrapCipher(envelope)) !== plaintext) throw new Error('sealing failed')
  writePrivately(encPathFor(plainPath), envelope)
}

function writePrivately(file: string, contents: string): void {
  // The new file takes over the old one's mode.
  tightenPerms(file)
  writeFileAtomically(file, contents, OWNER_ONLY)
}

function tightenPerms(file: string): void {
  try {
    chmodSync(file, OWNER_ONLY)
  } catch {
    // Not every file system has modes, and the file may not be there yet.
  }
}

function plaintextIsNewer(plainPath: string, mirror: string): boolean {
  if (!existsSync(plainPath)) return false
  return statSync(plainPath).mtimeMs - statSync(mirror).mtimeMs > SAME_WRITE_MS
}

async function encryptionOf(options: CredentialOptions): Promise<CredentialEncryption | null> {
  return options.encryption === undefined ? keychainEncryption() : options.encryption
}

const given = new Set<string>()

function warnOnce(options: CredentialOptions, key: string, message: string): void {
  once(`${key} warned`, () => (options.warn ?? console.warn)(`[secure-creds] ${message}`))
}

function once(key: string, say: () => void): void {
  if (given.has(key)) return
  given.add(key)
  say()
}
