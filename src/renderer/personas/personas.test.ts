import { expect, test } from 'vitest'
import { AGENT_PERSONAS } from './catalogue.ts'
import { findPersona } from './find-persona.ts'

test.each([
  ['TOSK', 'truvo'],
  ['trom', 'wescot'],
  [' Hadrel ', 'hadrel'],
  ['nobody', undefined],
  ['', undefined],
])('the name %j finds %s', (text, id) => {
  expect(findPersona(text)?.id).toBe(id)
})

test('every name leads to one persona', () => {
  const names = AGENT_PERSONAS.flatMap((persona) => [persona.id, ...persona.aliases])
  expect(new Set(names.map((name) => name.toLowerCase())).size).toBe(names.length)
})
