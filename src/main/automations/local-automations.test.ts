import { existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import {
  deleteAutomation,
  listAutomations,
  readDefinitions,
  saveAutomation,
  setAutomationEnabled,
} from './local-automations.ts'

const BRIEFING = {
  id: 'briefing',
  name: ' Morning briefing ',
  enabled: true,
  agent: 'oskin',
  schedule: '7:00 daily ',
  prompt: 'Sum up the night.\n',
  purpose: '',
}

test('a definition is a readable file that keeps its first date', async () => {
  const dir = join(temporaryFolder(), '.orrelin/automations')
  expect(await listAutomations(dir)).toEqual([])
  expect(existsSync(dir)).toBe(false)

  const { createdAt } = saveAutomation(dir, { ...BRIEFING, createdAt: '2001', color: 'red' })
  const saved = saveAutomation(dir, { ...BRIEFING, id: ' briefing ' })
  const kept = { ...BRIEFING, name: 'Morning briefing', createdAt, updatedAt: saved.updatedAt }
  expect(createdAt).toMatch(/^20\d\d-.*\.\d{3}Z$/)
  expect(readFileSync(join(dir, 'briefing.json'), 'utf8')).toBe(
    `${JSON.stringify(kept, null, 2)}\n`,
  )

  setAutomationEnabled(dir, 'briefing', false)
  expect(await listAutomations(dir)).toMatchObject([{ id: 'briefing', enabled: false, createdAt }])
  await deleteAutomation(dir, 'briefing')
  await deleteAutomation(dir, 'briefing')
  expect(readdirSync(dir)).toEqual([])
})

test.each([
  [null, 'automation must be an object'],
  [{ id: 'Briefing' }, 'invalid id (must match /^[a-z0-9][a-z0-9-]{0,63}$/)'],
  [{ id: 'a'.repeat(65) }, 'invalid id (must match /^[a-z0-9][a-z0-9-]{0,63}$/)'],
  [{ id: '../briefing' }, 'invalid id (must match /^[a-z0-9][a-z0-9-]{0,63}$/)'],
  [{ name: '   ' }, 'name must be 1..200 chars'],
  [{ name: 'a'.repeat(201) }, 'name must be 1..200 chars'],
  [{ agent: 'bravik' }, 'agent must be one of the 8 agent ids or "system"'],
  [{ enabled: 'yes' }, 'enabled must be a boolean'],
  [{ schedule: 'a'.repeat(201) }, 'schedule must be <=200 chars'],
  [{ prompt: 'a'.repeat(16_001) }, 'prompt must be <=16000 chars'],
  [{ purpose: 'a'.repeat(301) }, 'purpose must be <=300 chars'],
])('%j is refused', (change, message) => {
  const dir = temporaryFolder()
  expect(() => saveAutomation(dir, change && { ...BRIEFING, ...change })).toThrow(message)
  expect(readdirSync(dir)).toEqual([])
})

test('files that people wrote are read with care and never written over', async () => {
  const elsewhere = temporaryFolder({ 'secret.json': '{"id":"linked","name":"Linked"}' })
  const files = {
    'slip.json': '{"id":"slip","name":"Slip",}',
    'list.json': '[]',
    'copy.json': '{"id":"original","name":"a copy"}',
    'short.json': '{"id":"short","enabled":"no","agent":"nobody"}',
    'short copy.json': '{"id":"short","name":"Deleting it would delete the other"}',
    'large.json': `{"id":"large","prompt":"${'x'.repeat(10_000_000)}"}`,
    'nameless.json': '{"name":"Without an id"}',
    'Weekly review.json': '{"name":"Without an id"}',
    'state.json': '{"lastRun":"2026-01-01"}',
    'notes.txt': '{"id":"notes"}',
  }
  const dir = temporaryFolder(files)
  symlinkSync(join(elsewhere, 'secret.json'), join(dir, 'linked.json'))
  const { automations, unusable } = await readDefinitions(dir)
  expect(automations).toEqual([
    {
      id: 'short',
      name: '',
      enabled: true,
      agent: 'system',
      schedule: '',
      prompt: '',
      purpose: '',
      createdAt: null,
      updatedAt: null,
    },
    expect.objectContaining({ id: 'original', name: 'a copy' }),
    expect.objectContaining({ id: 'nameless', name: 'Without an id' }),
  ])
  expect(unusable.map(({ name, problem }) => `${name}: ${problem}`)).toEqual([
    'large.json: large.json is too large to be read (10 MB)',
    'linked.json: It is a link, which is not followed.',
    'list.json: It holds no valid JSON object.',
    'short copy.json: Its id is that of short.json.',
    'slip.json: It holds no valid JSON object.',
    'state.json: It has neither an id nor a name.',
    'Weekly review.json: Its name may hold only a to z, 0 to 9 and hyphens.',
  ])

  expect(() => setAutomationEnabled(dir, 'original', true)).toThrow('not found: original')
  expect(() => setAutomationEnabled(dir, 'copy', true)).toThrow('not found: copy')
  await expect(deleteAutomation(dir, 'original')).rejects.toThrow('file of another name')
  expect(() => setAutomationEnabled(dir, 'short', true)).toThrow('name must be')
  for (const id of ['slip', 'copy', 'linked']) saveAutomation(dir, { ...BRIEFING, id })
  const aside = readdirSync(dir).filter((name) => name.includes('.json.corrupt-'))
  expect(aside.map((name) => readFileSync(join(dir, name), 'utf8'))).toEqual([
    files['copy.json'],
    '{"id":"linked","name":"Linked"}',
    files['slip.json'],
  ])
  expect(readFileSync(join(elsewhere, 'secret.json'), 'utf8')).toContain('Linked')
})
