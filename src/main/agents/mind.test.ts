import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { readMind } from './mind.ts'

const card = (...fields: string[]) => `---\n${fields.join('\n')}\n---\nText.\n`

test('each agent has its newest card that holds', async () => {
  const core = temporaryFolder({
    'agents/registry.json': JSON.stringify({
      agents: [{ id: 'oskin', name: 'Oskin', floor: 3 }, { id: 'truvo' }, { id: '../truvo' }],
    }),
    'orrelin-mind/cards/deep/down/a.md': card(
      'agent: "oskin"',
      'title: Older',
      'updated: 2026-03-01',
    ),
    'orrelin-mind/cards/b.md': card('agent: oskin', 'status: draft', 'updated: 2026-09-01'),
    'orrelin-mind/cards/context-packets/c.md': card('agent: oskin', 'updated: 2026-09-01'),
    'orrelin-mind/cards/d.md': card('agent: oskin', 'updated: 2026-09-01').replaceAll('\n', '\r\n'),
    'orrelin-mind/cards/e.md': 'agent: oskin',
    'agents/oskin/memory/f.md': card(
      'agent: oskin',
      "title: 'Newer'",
      'type: decision',
      'updated:',
      'created_at: 2026-03-02',
    ),
    'agents/truvo/memory/g.md': card('agent: truvo'),
  })
  expect(await readMind(core)).toEqual({
    agents: [
      {
        id: 'oskin',
        name: 'Oskin',
        floor: 3,
        mind: { title: 'Newer', type: 'decision', ts: '2026-03-02' },
      },
      { id: 'truvo', name: 'truvo', mind: { title: null, type: 'memory', ts: null } },
      { id: '../truvo', name: '../truvo', mind: null },
    ],
    branches: {},
    humanGates: [],
    openDecisions: [],
  })
})

test('a registry with wrong types is drawn as far as it can be', async () => {
  const registry = {
    agents: [null, { id: 'a', name: { first: 'A' }, owns: ['ops', 'mail'], manages: 'b' }],
    branches: { ops: null, mail: { label: 5 } },
    humanGates: ['money', {}],
    openDecisions: [{ id: 'D1', q: [] }, 'x'],
  }
  const core = temporaryFolder({ 'agents/registry.json': JSON.stringify(registry) })
  expect(await readMind(core)).toEqual({
    agents: [{ id: 'a', name: 'a', owns: 'ops, mail', manages: [], mind: null }],
    branches: { mail: { label: '5', desc: '', kind: '' } },
    humanGates: ['money'],
    openDecisions: [{ id: 'D1', q: '' }],
  })
})
