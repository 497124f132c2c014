import { expect, test } from 'vitest'
import { findChromium } from './find-chromium.ts'

const find = (environment: NodeJS.ProcessEnv, ...programs: string[]) =>
  findChromium({
    platform: 'linux',
    environment,
    home: '/home/ada',
    isProgram: (file) => programs.includes(file),
  })

test('a named program is taken, and never replaced by another', () => {
  const others = ['/usr/bin/chromium', '/opt/own/chrome']
  expect(find({ PATH: '/usr/bin', ORRELIN_OS_CHROMIUM: '/opt/own/chrome' }, ...others)).toBe(
    '/opt/own/chrome',
  )
  expect(() => find({ PATH: '/usr/bin', ORRELIN_OS_CHROMIUM: '/gone' }, ...others)).toThrow('/gone')
})

test('the search path comes before install places, and a failure says how to install', () => {
  const installed = '/opt/google/chrome/chrome'
  expect(find({ PATH: '/a:/b' }, installed, '/b/google-chrome')).toBe('/b/google-chrome')
  expect(find({ PATH: '/a:/b' }, installed)).toBe(installed)
  expect(() => find({ PATH: '/a' })).toThrow('apt install chromium')
})
