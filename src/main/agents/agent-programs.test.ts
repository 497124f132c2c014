import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder, writeProgram } from '../application/test-folder.ts'
import { createAgentProgramFinder, shellCommandFor } from './agent-programs.ts'

const pathOf = (...folders: string[]) => ({
  known: async () => folders,
  fresh: async () => folders,
})

test('a pin decides alone, then usual places, the login shell, the own path, the terminal', async () => {
  const base = temporaryFolder()
  const install = (folder: string) => writeProgram(join(base, folder, 'claude'), '#!/bin/sh\n')
  const pinned = join(base, 'pinned')
  const environment: NodeJS.ProcessEnv = { ORRELIN_CLAUDE_BIN: pinned, PATH: join(base, 'own') }
  const search = () =>
    createAgentProgramFinder({
      platform: 'linux',
      home: base,
      environment,
      exists: (path) => path.startsWith(base) && installed.includes(path),
      login: pathOf(join(base, 'login')),
      terminal: pathOf(join(base, 'terminal')),
    })
  const installed = ['.local/bin', 'login', 'own', 'terminal'].map(install)
  const find = search()
  expect(await find('claude')).toBeNull()
  environment.ORRELIN_CLAUDE_BIN = ''
  for (const path of [...installed]) {
    expect(await search()('claude')).toBe(path)
    expect(await find('claude')).toBe(path)
    installed.shift()
    rmSync(path)
  }
  expect(await find('claude')).toBeNull()
  installed.push(install('terminal'))
  expect(await find('claude')).toBe(installed[0])
})

test('a program that is looked up again and again starts no shell', async () => {
  const claude = writeProgram(join(temporaryFolder(), 'claude'), '#!/bin/sh\n')
  const asked = vi.fn(async () => [])
  const terminal = { known: async () => [join(claude, '..')], fresh: asked }
  const login = { known: async () => [], fresh: asked }
  const find = createAgentProgramFinder({ exists: () => false, environment: {}, login, terminal })
  expect([await find('claude', false), await find('kimi', false)]).toEqual([claude, null])
  expect(asked).not.toHaveBeenCalled()
})

test('a shell starts the same program as the app, by name only if it finds it there', async () => {
  const base = temporaryFolder()
  const [claude, other, node] = ["it's/claude", 'other/claude', 'node/node'].map((path) =>
    writeProgram(join(base, path), '#!/bin/sh\n'),
  )
  const find = async () => claude!
  const command = (...programs: string[]) =>
    shellCommandFor('claude', find, pathOf(...programs.map((path) => join(path, '..'))))
  expect(await command(claude!, other!)).toBe('claude')
  const folder = join(base, "it'\\''s")
  const started = `'${folder}/claude'`
  expect(await command(node!, other!, claude!)).toBe(`env PATH="$PATH":'${folder}' ${started}`)
  vi.stubEnv('PATH', join(base, 'node'))
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await command()).toBe(`env PATH="$PATH":'${folder}:${base}/node' ${started}`)
  expect(await shellCommandFor('claude', async () => null, pathOf())).toBeNull()
})
