import { execFileSync, spawnSync } from 'node:child_process'
import { chmodSync, cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { installSystemPackages } from '../scripts/system.mjs'
import { temporaryFolder } from '../src/main/application/test-folder.ts'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

test('packages count as installed while all that this machine needs of them is there', () => {
  const { platform, arch } = process
  const version = '1.0.0'
  const packages = {
    'node_modules/plain': { version },
    'node_modules/native': { version, optional: true, os: [platform], cpu: [arch] },
    'node_modules/foreign': { version, optional: true, os: ['plan9'] },
    'node_modules/node-pty': { version },
  }
  const root = temporaryFolder({ 'package-lock.json': JSON.stringify({ packages }) })
  cpSync(join(import.meta.dirname, '..', 'scripts'), join(root, 'scripts'), { recursive: true })
  const program = `import('./scripts/packages.mjs').then((it) => console.log(it.lacksPackages()))`
  const lacksPackages = () =>
    execFileSync(process.execPath, ['-e', program], { cwd: root, encoding: 'utf8' }).trim()
  const install = () => {
    for (const name of ['plain', 'native', 'node-pty/build/Release'])
      mkdirSync(join(root, 'node_modules', name), { recursive: true })
    for (const file of [
      'plain/package.json',
      'native/package.json',
      'node-pty/package.json',
      'node-pty/build/Release/pty.node',
    ])
      writeFileSync(join(root, 'node_modules', file), '')
    writeFileSync(join(root, 'node_modules/.package-lock.json'), JSON.stringify({ packages }))
  }

  expect(lacksPackages()).toBe('true')
  for (const part of ['plain', 'native', 'node-pty', '.package-lock.json']) {
    install()
    expect(lacksPackages()).toBe('false')
    rmSync(join(root, 'node_modules', part), { recursive: true })
    expect(lacksPackages(), part).toBe('true')
  }
  if (platform !== 'linux') return
  install()
  writeFileSync(join(root, 'node_modules/node-pty/build/Release/pty.node'), '\0libnode.so.1\0')
  expect(lacksPackages()).toBe('true')
  rmSync(join(root, 'node_modules/node-pty/build'), { recursive: true })
  expect(lacksPackages()).toBe('true')
})

test.skipIf(process.platform === 'win32')('a folder of somebody else has to be copied', () => {
  const root = temporaryFolder()
  for (const part of ['scripts', 'src/host'])
    cpSync(join(import.meta.dirname, '..', part), join(root, part), { recursive: true })
  chmodSync(root, 0o555)
  onTestFinished(() => chmodSync(root, 0o755))
  // No folder refuses root.
  const somebody = process.getuid?.() === 0 ? { uid: 65_534 } : {}
  const { stderr } = spawnSync(process.execPath, [join(root, 'scripts', 'tools.mjs')], {
    ...somebody,
    encoding: 'utf8',
  })
  expect(stderr).toMatch(/^\n.* start the copy\.\n$/)
})

test.runIf(process.platform === 'linux').each([
  [
    'with a password for sudo',
    'echo a password is required >&2; exit 1',
    `sudo sh -c "apt update;`,
  ],
  [
    'whom sudo refuses',
    'echo Sorry, user ada may not run sudo >&2; exit 1',
    `su - -c "apt update;`,
  ],
  ['whose apt is busy', 'shift; exec "$@"', 'Could not get lock'],
])('an operator %s learns what to do about missing programs', async (_who, sudo, advice) => {
  const programs = { sudo, 'apt-get': 'echo Could not get lock >&2; exit 100' }
  const folder = temporaryFolder()
  for (const [name, script] of Object.entries(programs))
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`)
  vi.spyOn(process, 'getuid').mockReturnValue(1000)
  vi.spyOn(console, 'log').mockReturnValue()
  const complain = vi.spyOn(console, 'error').mockReturnValue()
  await installSystemPackages(['kiln'], 'a kiln').catch(({ message }) => complain(message))
  expect(complain).toHaveBeenCalledWith(expect.stringContaining(advice))
  expect(complain).toHaveBeenLastCalledWith(expect.stringContaining("apt satisfy 'kiln"))
})
