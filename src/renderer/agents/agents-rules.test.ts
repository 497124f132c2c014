import { expect, test } from 'vitest'
import type { AutomationInventoryReport } from '../../shared/agents/core-agents.ts'
import type { MindAgent } from '../../shared/agents/mind.ts'
import type { SessionMeta } from '../../shared/terminals/types.ts'
import { pageState } from '../page-state.ts'
import { AGENT_PERSONAS } from '../personas/catalogue.ts'
import { buildRoster } from './core-link/registry-persona.ts'
import { buildContinueSessionPrompt } from './dock/session-words.ts'
import { groupAutomations, orderAutomations } from './profile/owned-automations.ts'
import {
  arrangeAgents,
  countFilters,
  matchingAgents,
  type RosterFacts,
} from './roster/roster-rules.ts'
import { SAMPLE_AGENT_SESSION } from './sessions/sample-session.ts'
import { latestSessions, summarizeSessionsByAgent } from './sessions/session-stats.ts'
import { storedAgentStates } from './state/agent-states.ts'

const DAY_MS = 86_400_000
const NOW = Date.parse('2026-03-10T12:00:00Z')

function session(agent: string, daysAgo: number, exit = '0'): SessionMeta {
  const started = new Date(NOW - daysAgo * DAY_MS).toISOString()
  return { ...SAMPLE_AGENT_SESSION, file: `${agent}-${daysAgo}-${exit}.md`, agent, started, exit }
}

const SESSIONS = [
  session('wescot', 1, '137'),
  session('wescot', 9, 'killed'),
  // The operator closed it.
  session('oskin', 2, '129'),
  session(' ', 0),
]

const namesOf = (agents: readonly { id: string }[]) => agents.map(({ id }) => id)

test('saved sessions are counted by agent, and only failures as such', () => {
  const stats = summarizeSessionsByAgent(SESSIONS, NOW)
  expect(Object.fromEntries(stats)).toEqual({
    wescot: { count: 2, weekCount: 1, failCount: 1, latest: SESSIONS[0] },
    oskin: { count: 1, weekCount: 1, failCount: 0, latest: SESSIONS[2] },
  })
  expect(latestSessions(SESSIONS, 2)).toEqual([SESSIONS[3], SESSIONS[0]])
})

test('the roster ends with agents that only the registry knows, whatever they are called', () => {
  const entries = [
    { id: 'oskin', name: 'Oskin', mind: null },
    { id: 'gorran', name: 'Gorran of Moor', owns: 'stock', mind: null },
    { id: 'constructor', name: '', color: '', mind: null },
    { id: 'gorran', name: 'Twice', mind: null },
  ]
  const roster = buildRoster(entries as MindAgent[])
  expect(namesOf(roster)).toEqual([...namesOf(AGENT_PERSONAS), 'gorran', 'constructor'])
  expect(roster[8]).toMatchObject({ initials: 'GO', bio: 'stock', portrait: /./ })
  expect(roster[9]).toMatchObject({ name: 'constructor', portrait: '', color: '#34a98a' })
})

test('pins go first in the sorted order; counts ignore the search', () => {
  const facts: RosterFacts = {
    perAgent: new Map([['oskin', { chat: 'ok', skills: 0 }]]),
    stats: summarizeSessionsByAgent(SESSIONS, NOW),
    pins: ['wescot', 'lumo'],
  }
  const order = ['oskin', 'truvo', 'lumo', 'penfra', 'ithra', 'ilvo', 'hadrel', 'wescot']
  const sorted = (sort: Parameters<typeof arrangeAgents>[1], pins = facts.pins) =>
    namesOf(arrangeAgents(AGENT_PERSONAS, sort, { ...facts, pins }))
  expect(sorted('order').slice(0, 3)).toEqual(['lumo', 'wescot', 'oskin'])
  expect(sorted('recent', [])).toEqual(['wescot', 'oskin', ...order.slice(1, 7)])
  expect(countFilters(AGENT_PERSONAS, facts)).toEqual({
    all: 8,
    chat: 1,
    week: 2,
    attention: 1,
    pinned: 2,
  })
  const found = matchingAgents(AGENT_PERSONAS, ' RESEARCH analyst', 'pinned', facts)
  expect(namesOf(found)).toEqual(['wescot'])
})

test('automations belong to the agent they name, the running ones first', () => {
  const rows = [
    ['Wescot ', 'old scan', 'dead'],
    ['wescot', 'weekly scan', 'Live'],
    ['wescot', 'scan', 'live'],
    ['infra', 'backup', 'live'],
  ].map(([agent, name, status]) => ({ agent, name, status }))
  const groups = groupAutomations({ automations: rows } as unknown as AutomationInventoryReport)
  const owned = orderAutomations(groups.get('wescot') ?? [])
  expect(owned.map(({ name }) => name)).toEqual(['scan', 'old scan', 'weekly scan'])
})

test('a damaged setup of one agent leaves the others as they were', () => {
  const activity = { ts: '2026-03-01T00:00:00Z', kind: 'run', detail: 'Talked' }
  const stored = JSON.stringify({
    oskin: { connected: ['gmail'], installed: ['a', 7], activity: [activity], activated: true },
    truvo: 'broken',
    lumo: { installed: {}, activity: [null, { detail: 5 }] },
  })
  pageState.write('orrelin-os/agent-state-v1', stored)
  const states = storedAgentStates.get()
  expect([...states.keys()]).toEqual(['oskin', 'lumo'])
  expect(states.get('oskin')).toEqual({
    connected: ['gmail'],
    installed: ['a'],
    answers: {},
    activated: true,
    activity: [activity],
  })
  expect(states.get('lumo')?.activity).toEqual([{ ts: '', kind: 'configured', detail: '5' }])
  pageState.write('orrelin-os/agent-state-v1', '{"oskin"')
  expect(storedAgentStates.get().size).toBe(0)
})

test('a prompt about a saved session is one line, free of keys', () => {
  const named = { ...SAMPLE_AGENT_SESSION, title: 'Plan\r\nthe \u001b[201~kiln', file: 'a.md' }
  expect(buildContinueSessionPrompt(named)).toMatch(
    /^Continue from our saved session "Plan the \[201~kiln" — read \S+sessions\/a\.md in this Core/,
  )
})
