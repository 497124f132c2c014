/*
 * Checks which program the search settles on and where its profile goes. The first two tests
 * replace the machine with a list of paths that count as programs; the last writes real scripts to
 * a temporary folder, because finding a snap means reading the file.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { chromiumProfile, findChromium } from './find-chromium.mjs'

const find = (environment: NodeJS.ProcessEnv, ...programs: string[]) =>
  findChromium({
    platform: 'linux',
    environment,
    home: '/home/ada',
    // Only the listed paths exist for the search, whatever is installed where the test runs.
    isProgram: (file) => programs.includes(file),
  })

test('a named program is taken, and never replaced by another', () => {
  const others = ['/usr/bin/chromium', '/opt/own/chrome']
  expect(find({ PATH: '/usr/bin', ORRELIN_OS_CHROMIUM: '/opt/own/chrome' }, ...others)).toBe(
    '/opt/own/chrome',
  )
  // "/usr/bin/chromium" would be found on the search path, yet the wrong name must fail and be
  // quoted in the error.
  expect(() => find({ PATH: '/usr/bin', ORRELIN_OS_CHROMIUM: '/gone' }, ...others)).toThrow('/gone')
})

test('the search path comes before install places, and a failure says how to install', () => {
  const installed = '/opt/google/chrome/chrome'
  expect(find({ PATH: '/a:/b' }, installed, '/b/google-chrome')).toBe('/b/google-chrome')
  expect(find({ PATH: '/a:/b' }, installed)).toBe(installed)
  expect(() => find({ PATH: '/a' })).toThrow('apt install chromium')
})

test('a snap gets its profile where it may write, and its script counts only beside it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orrelin-programs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const write = (name: string, text: string) => {
    writeFileSync(join(folder, name), text, { mode: 0o755 })
    return join(folder, name)
  }
  // "chromium-browser" is tried before "google-chrome", so it would win if the missing snap didn't
  // rule it out.
  const script = write('chromium-browser', '#!/bin/sh\nexec /snap/bin/no-such-snap "$@"\n')
  const program = write('google-chrome', '#!/bin/sh\n')

  // `isProgram` is left out here, so the real check runs on the files.
  const place = { platform: 'linux' as const, environment: { PATH: folder }, home: '/home/ada' }
  expect(findChromium(place)).toBe(program)
  const profileOf = (file: string) => chromiumProfile(file, '/home/ada/.config/App', '/home/ada')
  // The last part holds a hash of the user-data folder, so only its place is compared.
  expect(profileOf(script)).toMatch(/^\/home\/ada\/snap\/no-such-snap\/common\/\w/)
  expect(profileOf(program)).toBe('/home/ada/.config/App/chromium')
})
