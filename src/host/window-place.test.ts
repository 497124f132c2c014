import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { freePlace, recallPlace } from './window-place.ts'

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

it.each([
  ['over none', { left: 40, top: 10 }, undefined],
  ['nearly over one', { left: 11, top: 30 }, { left: 41, top: 60 }],
  ['over one', { left: 10, top: 10 }, { left: 40, top: 40 }],
  ['over one beside another', { left: 300, top: 10 }, { left: 180, top: 0 }],
  ['at the end of the screen', { left: 400, top: 60 }, { left: 370, top: 30 }],
])('moves a new window that lies %s', (_where, place, moved) => {
  const others = [
    { left: 10, top: 10 },
    { left: 300, top: 10 },
    { left: 330, top: 40 },
    { left: 400, top: 60 },
  ]
  const screen = { left: 0, top: 0, right: 1900, bottom: 1000 }
  expect(freePlace({ ...place, width: 1500, height: 940 }, others, screen)).toEqual(moved)
})

it('keeps windows near where they were, however often the next start begins with the second', () => {
  const screen = { left: 0, top: 0, right: 3000, bottom: 2000 }
  let place = { left: 100, top: 200 }
  for (let start = 0; start < 20; start += 1) {
    place = freePlace({ ...place, width: 1500, height: 940 }, [place], screen)!
    expect(Math.abs(place.left - 100)).toBeLessThan(180)
  }
})
