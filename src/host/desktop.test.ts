import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openPath, openUrl, revealPath } from './desktop.ts'

const folder = mkdtempSync(join(tmpdir(), 'desktop-'))
const opener = (script: string) =>
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

beforeAll(() => {
  vi.stubEnv('PATH', folder)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test.runIf(process.platform === 'linux')(
  'the desktop gets paths and addresses unread',
  async () => {
    await expect(openPath(folder)).rejects.toThrow('"xdg-open", but it is not installed')

    const odd = join(folder, '$(touch oops); "a" b')
    mkdirSync(odd)
    opener(`printf '%s\\n' "$@" >> '${folder}/opened'`)
    await openPath(odd)
    await openUrl('https://example.com/?a=1&b=`id`')
    // Without a file manager that can mark the file, its folder is shown.
    await revealPath(odd)
    expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe(
      [odd, 'https://example.com/?a=1&b=`id`', folder, ''].join('\n'),
    )

    opener('echo "Permission denied" >&2; exit 4')
    await expect(openPath(odd)).rejects.toThrow('Permission denied')
    opener('echo "xdg-open: no method available for opening it" >&2; exit 3')
    await expect(openPath(odd)).rejects.toThrow('No program on this computer opens files')
    opener('echo "gio: No application is registered as handling it" >&2; exit 4')
    await expect(openUrl('https://example.com')).rejects.toThrow('no browser')
    await expect(openPath(join(folder, 'gone'))).rejects.toThrow('There is nothing at')
    await expect(openUrl('--help')).rejects.toThrow('Not a web address')
  },
)
