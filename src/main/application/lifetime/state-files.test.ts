import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { createStateFiles } from './state-files.ts'

test('answers are merged one by one and a broken state file starts afresh', () => {
  const folder = temporaryFolder({ 'onboarding-state.json': '["a list"]' })
  const state = createStateFiles(folder)
  state.patchOnboardingState({ step: 2, answers: { focus: 'mixed' } })
  state.patchOnboardingState({ completed: true, version: 9, answers: { name: 'Ada' } })
  state.patchOnboardingState(['no', 'patch'])
  state.patchOnboardingState({ answers: null })
  expect(state.readOnboardingState()).toEqual({
    version: 2,
    completed: true,
    step: 2,
    answers: { focus: 'mixed', name: 'Ada' },
    updatedAt: expect.any(String),
  })
})

test('a first run starts from whatever was left of the last one', () => {
  const read = (stored: string) =>
    createStateFiles(temporaryFolder({ 'onboarding-state.json': stored })).readOnboardingState()
  expect(read('[]')).toBeNull()
  const damaged = '{"completed":"yes","step":"2","answers":[],"workspaceRoot":7}'
  expect(read(damaged)).toEqual({ version: 2, completed: false, step: 2, answers: {} })
})

test('an update setting that is no boolean falls back to its default', () => {
  const folder = temporaryFolder({
    'update-settings.json': '{"notify":"false","autoCheck":false,"other":1}',
  })
  const state = createStateFiles(folder)
  expect(state.writeUpdateSettings({ autoCheck: 'no', installOnQuit: true })).toEqual({
    autoCheck: true,
    autoDownload: true,
    installOnQuit: true,
    notify: true,
  })
  expect(state.readUpdateSettings().installOnQuit).toBe(true)
})

test('consent is kept as given, and a half-written record reads as none', () => {
  const folder = temporaryFolder()
  const state = createStateFiles(folder)
  const consent = state.acceptConsent('')
  const file = join(folder, 'consent.json')
  expect(consent.termsVersion).toBe('unversioned')
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(consent, null, 2))
  writeFileSync(file, '{"version": 1, "acce')
  expect(state.readConsent()).toBeNull()
})

test('what a page sends without end is not kept', () => {
  const folder = temporaryFolder()
  const state = createStateFiles(folder)
  const endless = 'x'.repeat(50_000)
  expect(() => state.acceptConsent(endless)).toThrow('too long')
  expect(() => state.patchOnboardingState({ answers: { name: endless } })).toThrow('too long')
  expect(() => state.logOnboardingEvent('step_viewed', { step: endless })).toThrow('too long')
  expect(readdirSync(folder)).toEqual([])
})

test('the first-run journal takes named events only', () => {
  const folder = temporaryFolder()
  const state = createStateFiles(folder)
  expect(state.logOnboardingEvent('  ', {})).toBe(false)
  state.logOnboardingEvent(` ${'x'.repeat(100)} `, { step: 1 })
  const lines = readFileSync(join(folder, 'onboarding-events.jsonl'), 'utf8')
  expect(lines).toMatch(/^\{"ts":"[^"]+","event":"x{80}","step":1\}\n$/)
})
