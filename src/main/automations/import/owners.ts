import type { AutomationOwner } from '../../../shared/automations/types.ts'

/** Personas by their present and former names. The first that a text names owns the job. */
const AGENT_ALIASES: ReadonlyMap<string, AutomationOwner> = new Map([
  ['bravik', 'oskin'],
  ['oskin', 'oskin'],
  ['tosk', 'truvo'],
  ['truvo', 'truvo'],
  ['vexel', 'lumo'],
  ['lumo', 'lumo'],
  ['corvy', 'penfra'],
  ['penfra', 'penfra'],
  ['pask', 'ithra'],
  ['ithra', 'ithra'],
  ['dulan', 'truvo'],
  ['halbrin', 'truvo'],
  ['hadrel', 'hadrel'],
  ['ilvo', 'ilvo'],
  ['tibbet', 'wescot'],
  ['trom', 'wescot'],
  ['wescot', 'wescot'],
])

const DEFAULT_AGENT: AutomationOwner = 'oskin'

const ANY_ALIAS = new RegExp(`(?<![a-z])(?:${[...AGENT_ALIASES.keys()].join('|')})(?![a-z])`, 'g')

/** The owner that a registry row names: the first one that is known, if it names several. */
export function resolveAgent(cell: string): AutomationOwner {
  const words = cell.toLowerCase().split(/[^a-z0-9]+/)
  const known = words.find((word) => AGENT_ALIASES.has(word))
  return AGENT_ALIASES.get(known ?? '') ?? DEFAULT_AGENT
}

/** Guesses the owner of a job that names none, by the personas in its text. */
export function guessAgent(text: string): AutomationOwner {
  const named = new Set(text.toLowerCase().match(ANY_ALIAS))
  const first = [...AGENT_ALIASES.keys()].find((alias) => named.has(alias))
  return AGENT_ALIASES.get(first ?? '') ?? DEFAULT_AGENT
}
