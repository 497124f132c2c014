import { findPersona } from '../../personas/find-persona.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'

/** How the owner of a job was found. */
export type OwnerVia = 'tag' | 'name' | 'keyword' | 'system'

interface OwnerRoute {
  /** Absent for jobs that belong to no agent. */
  owner?: PersonaCatalogEntry
  via: OwnerVia
}

/** Tried in this order; the first that matches a job's name decides. */
const OWNER_KEYWORD_ROUTES: readonly [owner: string, words: RegExp][] = [
  [
    'penfra',
    /zenoti sales|campaign customer spend|zero[ -]spend|p&l|pnl|\bcfo\b|finance|runway|cohort spend|subscription audit/i,
  ],
  [
    'hadrel',
    /\bhadrel\b|refactor|code audit|repo health|lint|routing library|automation build|verify loop/i,
  ],
  [
    'truvo',
    /\bdulan\b|\bhalbrin\b|\bmeta\b|google ads|ad library|spend delta|fatigue|active ads|raw bank|lead sync|playbook/i,
  ],
  ['truvo', /\btosk\b|aeo|reddit|competitor|\bvoc\b|ai news|research/i],
  ['truvo', /blog|\bseo\b|peptides|newsletter/i],
  ['ithra', /\bpask\b|compliance|hipaa|\bftc\b|security|client isolation/i],
  [
    'lumo',
    /\bvexel\b|creative|inspiration|content index|content production|long[ -]form|video studio|organic|daily production|caption|carousel/i,
  ],
  ['wescot', /\btibbet\b|\btrom\b|voice.?of.?customer|market intel|trend/i],
  ['ilvo', /\bprincipal\b|outreach/i],
  [
    'oskin',
    /tasks|calendar|meeting|inbox|booking|cancel|reschedule|appointment|onboarding|boardroom|brief|completed tasks/i,
  ],
  [
    'system',
    /gateway|workspace pull|studio pull|doc sync|doc drift|codex cron|quality audit|sync monitor|always[ -]on/i,
  ],
]

function findPersonaByNameOrAlias(text: string): PersonaCatalogEntry | undefined {
  return findPersona(text, ['name', 'aliases'])
}

export function findPersonaById(id: string): PersonaCatalogEntry | undefined {
  return findPersona(id, ['id'])
}

/** Finds a job's owner by its Agent cell, else by the first word of its name, else by keywords. */
export function routeAutomationOwner({ agent, name }: { agent: string; name: string }): OwnerRoute {
  const tagged = findPersonaByNameOrAlias(cleanOwnerCell(agent))
  if (tagged) return { owner: tagged, via: 'tag' }
  const named = findPersonaByNameOrAlias(firstWord(name))
  if (named) return { owner: named, via: 'name' }
  const route = OWNER_KEYWORD_ROUTES.find(([, words]) => words.test(name))
  return route ? { owner: findPersonaById(route[0]), via: 'keyword' } : { via: 'system' }
}

/** The first owner that an Agent cell names, without an office such as "COO". */
function cleanOwnerCell(cell: string): string {
  return cell
    .toLowerCase()
    .split('/')[0]!
    .replace(/\b(?:ceo|coo|cmo|cco|cfo|cto)\b|source layer/g, '')
    .trim()
}

function firstWord(name: string): string {
  return name.trim().split(/\s/)[0]!
}

interface RoutedRow {
  name: string
  rawAgent: string
  agentId: string
  agentName: string
  ownerVia: OwnerVia
}

export function describeAutomationOwnerRoute(row: RoutedRow): string {
  switch (row.ownerVia) {
    case 'tag':
      return `Agent column "${row.rawAgent}" → ${row.agentName}`
    case 'name':
      return `Leading name token "${firstWord(row.name)}" → ${row.agentName}`
    case 'keyword':
      return `Keyword match in the job name → ${row.agentId === 'system' ? 'System (infra job)' : row.agentName}`
    case 'system':
      return 'System fallback — no roster agent matched the Agent column, name, or keywords.'
  }
}

const VIA_WORDS: Record<OwnerVia, string> = {
  tag: 'via Agent column',
  name: 'via name token',
  keyword: 'via keyword',
  system: 'System fallback',
}

export function describeOwnerVia({ ownerVia }: Pick<RoutedRow, 'ownerVia'>): string {
  return VIA_WORDS[ownerVia]
}
