import type { LaneCounts } from '../../../shared/team/lanes.ts'
import { NAMED_OWNER_PREFIX, UNASSIGNED_ID } from '../../../shared/team/owner-rows.ts'
import type { TeamOwnerCard } from '../../../shared/team/types.ts'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { findPersona } from '../../personas/find-persona.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'

/** An owner of tasks, joined from all rows of the team's state that stand for the same one. */
export interface TeamOwner extends TeamOwnerCard {
  persona: PersonaCatalogEntry | undefined
  /** The ids of all rows that stand for this owner. */
  aliasIds: string[]
}

const SEAT_PREFIX = 'agent:'

/**
 * The team's state has a row for each registered agent, each member and each name that a task was given
 * to. Rows of one persona, and others of the same name, are one owner.
 */
export function mergeTeamOwners(rows: readonly TeamOwnerCard[]): TeamOwner[] {
  const groups = new Map<string, { rows: TeamOwnerCard[]; persona?: PersonaCatalogEntry }>()
  for (const row of rows) {
    const persona = personaOfOwnerRow(row)
    const key = groupKey(row, persona)
    const group = groups.get(key) ?? { rows: [], persona }
    group.rows.push(row)
    groups.set(key, group)
  }
  return [...groups.values()]
    .map(({ rows, persona }) => joinRows(rows, persona))
    .sort((a, b) => b.taskCounts.total - a.taskCounts.total || a.label.localeCompare(b.label))
}

function groupKey({ id, label, kind }: TeamOwnerCard, persona?: PersonaCatalogEntry): string {
  if (kind === 'queue') return `queue#${id}`
  return persona ? `agent#${persona.id}` : `label#${(label || id).trim().toLowerCase()}`
}

/** The agent that a row stands for. A member named alike is a person, unless the capitals match too. */
function personaOfOwnerRow({ id, label, kind }: TeamOwnerCard): PersonaCatalogEntry | undefined {
  if (kind === 'queue') return undefined
  const find = (text: string) => findPersona(text, ['id', 'name'])
  if (kind === 'agent') return find(id.replace(/^(?:name|agent):/, '')) ?? find(label)
  if (id.startsWith(SEAT_PREFIX)) return find(id.slice(SEAT_PREFIX.length)) ?? find(label)
  return AGENT_PERSONAS.find(({ name }) => name === label)
}

function joinRows(rows: readonly TeamOwnerCard[], persona?: PersonaCatalogEntry): TeamOwner {
  const agent = rows.find(({ id, kind }) => kind === 'agent' && !/^(?:name|agent):/.test(id))
  const base = agent ?? rows.find(({ kind }) => kind === 'human') ?? rows[0]!
  const first = (field: 'role' | 'status' | 'color' | 'email') =>
    rows.map((row) => row[field]).find(Boolean) ?? ''
  const moves = rows.flatMap(({ latestActivity }) => latestActivity ?? [])
  return {
    id: persona?.id ?? base.id,
    label: persona?.name ?? base.label,
    kind: persona || agent ? 'agent' : effectiveOwnerKind(base),
    role: persona ? agent?.role || persona.role : first('role'),
    status: agent?.status || first('status'),
    color: persona ? agent?.color || persona.color : first('color'),
    email: first('email') || null,
    taskCounts: sumOwnerTaskCounts(rows),
    activeTaskTitles: [...new Set(rows.flatMap((row) => row.activeTaskTitles))].slice(0, 3),
    latestActivity: moves.sort().at(-1) ?? null,
    persona,
    aliasIds: rows.map(({ id }) => id),
  }
}

/** Whoever is known by name only, and is no persona, is taken for a person. */
function effectiveOwnerKind({ id, kind }: TeamOwnerCard): TeamOwnerCard['kind'] {
  return kind === 'agent' && id.startsWith(NAMED_OWNER_PREFIX) ? 'human' : kind
}

function sumOwnerTaskCounts(rows: readonly TeamOwnerCard[]): TeamOwnerCard['taskCounts'] {
  const sum = (lane: keyof LaneCounts | 'total') =>
    rows.reduce((total, { taskCounts }) => total + taskCounts[lane], 0)
  return {
    total: sum('total'),
    missed: sum('missed'),
    today: sum('today'),
    blocked: sum('blocked'),
    upcoming: sum('upcoming'),
    unscheduled: sum('unscheduled'),
  }
}

/** The queue of unassigned tasks when it is empty: the team's state then leaves it out. */
export const EMPTY_QUEUE: TeamOwner = joinRows([
  {
    id: UNASSIGNED_ID,
    label: 'Unassigned',
    kind: 'queue',
    role: 'Needs triage',
    status: '',
    color: '',
    email: null,
    taskCounts: { total: 0, missed: 0, today: 0, blocked: 0, upcoming: 0, unscheduled: 0 },
    activeTaskTitles: [],
    latestActivity: null,
  },
])

/** The id to ask the store for an owner's tasks by. Only a member with a single row has one. */
export function storedAssigneeId({ id, kind, aliasIds }: TeamOwner): string | undefined {
  const isMember = kind === 'human' && id && !id.startsWith(NAMED_OWNER_PREFIX)
  return isMember && aliasIds.length === 1 ? id : undefined
}

export const OWNER_KIND_LABELS = { agent: 'Agent', human: 'Human', queue: 'Queue' } as const
