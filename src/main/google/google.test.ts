import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { startGoogleStandIn } from '../../../stand-ins/google.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { googleAddress } from './addresses.ts'
import { clientBlock, mailClient } from './client-block.ts'
import { connectGoogle } from './connect.ts'
import { googleSetup } from './setup-command.ts'

// The renewal test parses the saved token file as plain JSON, so this machine's keychain must not
// take part.
vi.mock('../workspaces/keychain.ts', () => ({ keychainEncryption: async () => null }))

const CLIENT = { clientId: 'id', clientSecret: 'secret' }
const OTHER = { clientId: 'other', clientSecret: 'other' }

it('sends tokens to the provider, or to a stand-in on this machine alone', () => {
  expect(googleAddress('token', '')).toBe('https://oauth2.googleapis.com/token')
  expect(googleAddress('gmail', 'http://127.0.0.1:81/x')).toBe('http://127.0.0.1:81/gmail/v1')
  // The first only begins like the local address, the second is another machine, the third isn't
  // http and the last is no address at all.
  for (const address of ['http://127.0.0.1.example.com', 'http://10.0.0.1', 'file:///x', 'x']) {
    expect(() => googleAddress('token', address)).toThrow('must be an http address of this machine')
  }
})

it('says what stands between the operator and a connection', () => {
  const folder = temporaryFolder()
  vi.stubEnv('ORRELIN_CREDS_DIR', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  const file = join(folder, 'credentials.json')
  const missing = () => googleSetup('/app').missingClient
  expect(missing()).toEqual({ file, exists: false })
  // An empty block is no client, so only `exists` changes.
  writeFileSync(file, '{"installed": {}}')
  expect(missing()).toEqual({ file, exists: true })
  writeFileSync(file, '{"installed": {"client_id": "id", "client_secret": "secret"}}')
  expect(missing()).toBeUndefined()
})

it('renews a token once for all requests, and keeps the rest of its file', async () => {
  const google = await startGoogleStandIn()
  onTestFinished(google.stop)
  vi.stubEnv('ORRELIN_GOOGLE_API', google.address)
  onTestFinished(() => void vi.unstubAllEnvs())
  // An expiry of 1 ms after the epoch has long passed, so both requests want a new token before
  // they send anything.
  const stored = {
    access_token: 'old',
    refresh_token: 'again',
    expiry_date: 1,
    email: 'a@b.example',
  }
  const folder = temporaryFolder({
    'credentials.json': JSON.stringify({ googleTasks: CLIENT }),
    'google-tasks-token.json': JSON.stringify(stored),
  })
  // The first folder is empty, so the search goes on to the second. There the calendar falls back
  // to the general token file and the `googleTasks` block.
  const client = await connectGoogle('calendar', [temporaryFolder(), folder])
  const list = () => client.request('calendar', '/calendars/primary/events')
  // The second call finds the first one's renewal still pending and waits for it.
  expect(await Promise.all([list(), list()])).toEqual([{ items: [] }, { items: [] }])
  expect(google.requests.filter((request) => request === 'POST /token')).toHaveLength(1)

  const file = join(folder, 'google-tasks-token.json')
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    ...stored,
    access_token: 'token-1',
    expiry_date: expect.toSatisfy((expiry) => expiry > Date.now()),
  })
  // The mask drops the file type bits; what remains lets only the owner read and write.
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

it('says what is missing, without a word of what the files hold', async () => {
  const error = (files: Record<string, string>) =>
    connectGoogle('calendar', [temporaryFolder(files)]).catch(({ message }) => message)
  const client = { 'credentials.json': JSON.stringify(CLIENT) }
  expect(await error({})).toBe('credentials.json missing')
  expect(await error(client)).toBe('calendar token missing')
  // The file isn't JSON, and a parser's message could quote it. The expected message has the
  // file's name alone.
  expect(await error({ ...client, 'google-tasks-token.json': 'sk-very-secret' })).toBe(
    'google-tasks-token.json cannot be read',
  )
})

it.each([
  [{ googleCalendar: { installed: { client_id: 'id', client_secret: 'secret' } }, tasks: {} }],
  [{ googleTasks: CLIENT }],
  [{ web: { client_id: 'id', client_secret: 'secret' } }],
])('finds the client in %j', (credentials) => {
  expect(clientBlock(credentials, ['googleCalendar', 'googleTasks'])).toEqual(CLIENT)
})

it.each([
  ['its own', { gmail: CLIENT, googleCalendar: OTHER }, CLIENT],
  ['none, when its own lacks a secret', { gmail: { clientId: 'id' }, googleCalendar: OTHER }, null],
  ["the calendar's, when it has none", { googleCalendar: CLIENT, googleTasks: OTHER }, CLIENT],
  ['the only one', { installed: { client_id: 'id', client_secret: 'secret' } }, CLIENT],
])('mail takes %s', (_which, credentials, client) => {
  expect(mailClient(credentials)).toEqual(client)
})

it('takes the client that a token was issued to, whatever its block is called', () => {
  const credentials = { tasks: OTHER, gmail: CLIENT }
  expect(clientBlock(credentials, ['tasks'], 'id')).toEqual(CLIENT)
  // No block has the client `gone`, so the order of the block names decides again.
  expect(clientBlock(credentials, ['tasks'], 'gone')).toEqual(OTHER)
})
