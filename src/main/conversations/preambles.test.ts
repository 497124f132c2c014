import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { createPreambles } from './preambles.ts'

test('an agent speaks by its own file, else by its lanes, else by its id', () => {
  const agents = [
    null,
    { id: 'truvo', name: 'Truvo', domains: { primary: 'growth', secondary: ['copy', ''] } },
    { id: 'penfra', domains: ['finance'], role: 'CFO' },
    { id: 'oskin', name: 'Nobody' },
  ]
  const { chatPersonaPreamble, agentPersonaHeader } = createPreambles(
    temporaryFolder({
      'agents/registry.json': JSON.stringify({ agents }),
      'agents/lumo/chat-preamble.md': ` ${'x'.repeat(9000)}`,
      'agents/truvo/chat-preamble.md': ' \n',
    }),
  )
  expect(chatPersonaPreamble('lumo')).toBe('x'.repeat(8000))
  expect(chatPersonaPreamble('truvo')).toMatch(/^You are Truvo, the growth \/ copy seat of this/)
  expect(chatPersonaPreamble('penfra')).toMatch(/^You are Penfra, the finance seat of this/)
  expect(chatPersonaPreamble('ilvo')).toMatch(/^You are Ilvo, an agent seat of this/)
  expect(chatPersonaPreamble('oskin')).toMatch(/^You are Oskin, the COO/)
  expect(chatPersonaPreamble('boardroom')).toContain('@@seat:<id>@@')
  expect(agentPersonaHeader('penfra')).toMatch(/^You are Penfra, CFO of this Orrelin workspace, w/)

  const broken = createPreambles(temporaryFolder({ 'agents/registry.json': '{' }))
  expect(broken.agentPersonaHeader('truvo')).toMatch(/^You are Truvo, an agent seat of/)
})
