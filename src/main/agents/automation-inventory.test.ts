import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { readAutomationsInventory } from './automation-inventory.ts'

const FILE = 'orrelin-mind/automations/inventory.json'

test('a job is told by whichever fields it has', () => {
  const automations = [
    { id: 'mail', owner: 'Wescot ', schedule: 'daily', surface: 'cron', lastExit: 1, port: 5 },
    { name: 'nameless' },
    null,
  ]
  const core = temporaryFolder({ [FILE]: JSON.stringify({ automations }) })
  expect(readAutomationsInventory(core)).toEqual({
    present: true,
    generatedAt: null,
    automations: [
      {
        id: 'mail',
        name: 'mail',
        agent: 'Wescot ',
        machine: '',
        trigger: 'daily',
        entrypoint: '',
        transport: 'cron',
        status: 'unknown',
        lastRun: '1',
        notes: '',
      },
    ],
  })
})

test('no inventory is no failure, a damaged one is', () => {
  expect(readAutomationsInventory(temporaryFolder()).present).toBe(false)
  expect(() => readAutomationsInventory(temporaryFolder({ [FILE]: '{' }))).toThrow('JSON')
})
