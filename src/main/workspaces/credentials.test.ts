import { existsSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { readCred, readCredJson, writeCred } from './credentials.ts'
import { encryptionWithKey } from './keychain.ts'

let file: string
let messages: string[]
const encryption = encryptionWithKey(Buffer.alloc(32, 1))
const options = (given: typeof encryption | null = encryption) => ({
  encryption: given,
  log: (message: string) => messages.push(message),
  warn: (message: string) => messages.push(message),
})

beforeEach(() => {
  file = join(temporaryFolder(), 'token.json')
  messages = []
})

describe('credentials', () => {
  it('gain a sealed mirror on the first read, and close the plain file to others', async () => {
    writeFileSync(file, '{"token":"s3cret"}', { mode: 0o644 })
    expect(await readCredJson(file, options())).toEqual({ token: 's3cret' })
    expect(readFileSync(`${file}.enc`, 'utf8')).not.toContain('s3cret')
    expect([file, `${file}.enc`].map((path) => statSync(path).mode & 0o777)).toEqual([0o600, 0o600])
    expect(messages).toEqual([expect.stringContaining('encrypted mirror written for token.json')])
  })

  it('follow another program that rewrote the plain file', async () => {
    await writeCred(file, { token: 'old' }, options())
    writeFileSync(file, 'new')
    const later = new Date(Date.now() + 2000)
    utimesSync(file, later, later)
    expect(await readCred(file, options())).toBe('new')
    utimesSync(file, new Date(0), new Date(0))
    expect(await readCred(file, options())).toBe('new')
  })

  it('fall back to the plain file when the mirror was sealed elsewhere', async () => {
    await writeCred(file, 'text', options(encryptionWithKey(Buffer.alloc(32, 2))))
    expect([await readCred(file, options()), await readCred(file, options())]).toEqual([
      'text',
      'text',
    ])
    expect(messages.filter((message) => message.includes('could not decrypt'))).toHaveLength(1)
  })

  it('stay plain where there is no keychain', async () => {
    expect(await readCred(file, options(null))).toBeNull()
    expect(await writeCred(file, { a: 1 }, options(null))).toEqual({ encrypted: false })
    expect(readFileSync(file, 'utf8')).toBe('{\n  "a": 1\n}')
    expect(existsSync(`${file}.enc`)).toBe(false)
  })
})
