import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { recallPlace } from './window-place.ts'

const profile = mkdtempSync(join(tmpdir(), 'orrelin-profile-'))
const file = join(profile, 'Default', 'Preferences')

afterEach(() => rmSync(profile, { recursive: true, force: true }))

it('brings the place of a window to where Chromium looks for it', () => {
  const address = 'https://app.localhost/index.html#first'
  expect(recallPlace(profile, address)).toBe(false)

  const noted = { app: { 'localhost_/index': { html: { left: 10, right: 900 } } } }
  mkdirSync(join(profile, 'Default'), { recursive: true })
  writeFileSync(file, JSON.stringify({ browser: { app_window_placement: noted }, other: 1 }))
  expect(recallPlace(profile, address)).toBe(true)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    browser: {
      app_window_placement: { ...noted, 'app.localhost_/index.html': { left: 10, right: 900 } },
    },
    other: 1,
  })
  expect(recallPlace(profile, 'https://other.localhost/index.html')).toBe(false)
})
