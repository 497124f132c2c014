import { expect, test } from 'vitest'
import { scrubEnvSecrets } from '../application/scrub-env.ts'
import { scrubSecrets, stripAnsi } from './clean-text.ts'
import { transcriptBody } from './transcripts.ts'

// Put together here so that no scanner takes this file for a leak.
const body = 'Ab1'.repeat(8)
const pem = (part: string) => `-----${part} RSA PRIVATE KEY-----`
const secrets: [string, string, string][] = [
  ['an API key', `sk${'-'}${body}`, '[REDACTED-KEY]'],
  ['a coloured key', `\x1b[1;33msk${'-'}${body}`, '\x1b[1;33m[REDACTED-KEY]'],
  ['a payment key', `sk_${'live'}_${body}`, '[REDACTED-KEY]'],
  ['a fine-grained token', `github${'_pat_'}${body}`, '[REDACTED-TOKEN]'],
  ['a repository token', `gh${'p_'}${body}`, '[REDACTED-TOKEN]'],
  ['a chat token', `xox${'b-'}${body}`, '[REDACTED-TOKEN]'],
  ['a cloud key id', `AK${'IA'}${'A1'.repeat(8)}`, '[REDACTED-AWS]'],
  ['a private key', `${pem('BEGIN')}\nabc\n${pem('END')}`, '[REDACTED-PRIVATE-KEY]'],
  ['a private key cut short', `${pem('BEGIN')}\nabc`, '[REDACTED-PRIVATE-KEY]'],
  ['a web token', `ey${'J'}${body}.ey${'J'}${body}.${body}`, '[REDACTED-JWT]'],
  ['a URL with a password', 'postgres://me:hush@db/x', 'postgres://me:[REDACTED]@db/x'],
]

test.each(secrets)('masks %s, and keeps it from children', (_name, secret, masked) => {
  expect(scrubSecrets(`a ${secret}`)).toBe(`a ${masked}`)
  expect(scrubEnvSecrets({ HARMLESS: `a ${secret}` })).toEqual({})
})

test('masks what stands behind a secret label when it is long enough', () => {
  expect(scrubSecrets('Password: abcdefghijkl')).toBe('Password: [REDACTED]')
  expect(scrubSecrets('Password: abcdefghijk')).toBe('Password: abcdefghijk')
})

test('stays quick on hostile output', () => {
  const started = performance.now()
  for (const unit of [
    'eyJ',
    'eyJaaaaaaaa.',
    'a:',
    'a://b:',
    '-----BEGIN ',
    'token ',
    '\x1b]',
    '\r',
  ]) {
    transcriptBody([unit.repeat(400_000 / unit.length)])
  }
  expect(performance.now() - started).toBeLessThan(3000)
})

test('drops variables by name and by mark, and keeps the rest in order', () => {
  const dropped = {
    GH_TOKEN: '1',
    my_token: '1',
    MY_KEY: '1',
    DATABASE_URL: '1',
    CLAUDECODE: '1',
    CLAUDE_CODE_ENTRYPOINT: '1',
  }
  const kept = {
    PATH: '/bin',
    KEYBOARD_LAYOUT: 'de',
    MONKEY: '1',
    SSH_AUTH_SOCK: '/run/agent',
    CLAUDE_CONFIG_DIR: '/home/me',
    HOMEPAGE: 'http://me@host/',
    NUMBER: 7,
  }
  expect(Object.entries(scrubEnvSecrets({ ...dropped, ...kept }))).toEqual(Object.entries(kept))
})

test('takes escape sequences out of output', () => {
  expect(stripAnsi('\x1b[1;32mok\x1b[0m\t\x1b]0;title\x07\x1b=\x07done\r\n')).toBe('ok\tdone\r\n')
})
