import { chmodSync, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createOwnedChildren } from '../application/programs/owned-children.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { isRunning } from '../application/test-process.ts'
import { checkReadiness, claudeAuthStatus } from './claude-status.ts'

const children = createOwnedChildren()
const app = { registerOwnedChild: children.register }

/** A stand-in program whose sign-in status is the given script. */
function program(status: string): () => Promise<string> {
  const script = `#!/bin/sh\nif [ "$1" = --version ]; then echo "2.1.0 (\${A_SECRET:-clean})"; exit; fi\n${status}\n`
  const path = join(temporaryFolder({ claude: script }), 'claude')
  chmodSync(path, 0o755)
  return async () => path
}

test.each([
  [
    `echo '{"loggedIn":true,"email":"a@b.c","apiProvider":""}'`,
    { authenticated: true, email: 'a@b.c' },
  ],
  [`echo '{"loggedIn":false}'; exit 1`, { authenticated: false }],
  ['echo Usage: claude', { authenticated: false, statusUnavailable: true }],
])('%s', async (script, answer) => {
  vi.stubEnv('A_SECRET', 'leaked')
  const find = program(script)
  expect(await claudeAuthStatus(app, find)).toEqual({
    ok: true,
    installed: true,
    version: '2.1.0 (clean)',
    path: await find(),
    ...answer,
  })
  vi.unstubAllEnvs()
})

test('a program that hangs is ended with the app, and all that it started too', async () => {
  const pidFile = join(temporaryFolder(), 'pid')
  const status = claudeAuthStatus(app, program(`sleep 600 & echo $! > "${pidFile}"; wait`))
  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toMatch(/\n/)
  await children.drain()
  await expect.poll(() => isRunning(Number(readFileSync(pidFile, 'utf8')))).toBe(false)
  expect(await status).toMatchObject({ installed: true, statusUnavailable: true })
})

test('a program that is missing, or vanished since it was found, is not installed', async () => {
  const absent = { ok: true, installed: false, authenticated: false }
  const vanished = async () => '/no/such/claude'
  expect(await claudeAuthStatus(app, async () => null)).toEqual(absent)
  expect(await claudeAuthStatus(app, vanished)).toEqual({ ...absent, path: '/no/such/claude' })
  expect(await checkReadiness(app, vanished)).toEqual({ ok: true, claudeOnPath: false })
})
