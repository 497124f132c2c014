import { expect, test } from 'vitest'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { EMPTY_AGENT_STATE } from '../state/agent-states.ts'
import { buildIntegrationCards } from './integration-cards.ts'

test('a service two agents use is one card; detection overrides the remembered setup', () => {
  const cards = buildIntegrationCards(
    AGENT_PERSONAS,
    new Map([
      ['oskin', { ...EMPTY_AGENT_STATE, connected: ['discord'] }],
      ['truvo', { ...EMPTY_AGENT_STATE, connected: ['heyreach'] }],
    ]),
    { heyreach: false },
  )
  const links = (id: string) =>
    cards.find((card) => card.id === id)?.agents.map((agent) => [agent.id, agent.connected])

  expect(links('discord')).toEqual([
    ['oskin', true],
    ['lumo', false],
  ])
  expect(links('heyreach')).toEqual([['truvo', false]])
})
