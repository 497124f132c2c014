import type { TaskRecord } from './types.ts'

/** The words that route a task without an owner to an agent; the first agent that matches wins. */
export const TASK_OWNER_HINT_WORDS = [
  {
    id: 'oskin',
    name: 'Oskin',
    words: ['ops', 'operations', 'calendar', 'schedule', 'inbox', 'brief', 'workspace'],
  },
  {
    id: 'truvo',
    name: 'Truvo',
    words: [
      'marketing',
      'growth',
      'campaign',
      'copy',
      'brand',
      'newsletter',
      'seo',
      'aeo',
      'content',
      'ads',
      'paid',
      'meta ads',
      'google ads',
      'cpl',
      'cpa',
      'roas',
      'performance',
    ],
  },
  {
    id: 'lumo',
    name: 'Lumo',
    words: ['creative', 'design', 'image', 'video', 'visual', 'thumbnail'],
  },
  {
    id: 'penfra',
    name: 'Penfra',
    words: ['finance', 'invoice', 'budget', 'cash', 'revenue', 'billing', 'pnl', 'p&l', 'payout'],
  },
  {
    id: 'ithra',
    name: 'Ithra',
    words: ['compliance', 'legal', 'security', 'policy', 'gate', 'audit', 'terms'],
  },
  {
    id: 'hadrel',
    name: 'Hadrel',
    words: [
      'dev',
      'build',
      'refactor',
      'code audit',
      'engineering',
      'automation build',
      'repo',
      'lint',
      'routing library',
    ],
  },
  {
    id: 'ilvo',
    name: 'Ilvo',
    words: [
      'sales',
      'pipeline',
      'lead',
      'outreach',
      'follow-up',
      'followup',
      'quote',
      'close',
      'crm',
      'demo',
    ],
  },
  {
    id: 'wescot',
    name: 'Wescot',
    words: ['research', 'analysis', 'analyze', 'report', 'study', 'competitor', 'benchmark'],
  },
] as const

type OwnerKind = 'agent' | 'human'

/** Owners whose kind their name tells, in lower case. The team's own people aren't listed. */
export const TASK_OWNER_KINDS: ReadonlyMap<string, OwnerKind> = new Map(
  [...TASK_OWNER_HINT_WORDS.map(({ id }) => id), 'kestle'].map((name) => [name, 'agent']),
)

type Owned = Pick<TaskRecord, 'title' | 'project' | 'tags' | 'assignee_name'>

export function taskOwnerLabel(task: Pick<TaskRecord, 'assignee_name'>): string {
  return task.assignee_name || 'Unassigned'
}

/** The agent that a task belongs to or would suit; null when it is someone else's. */
export function guessTaskOwner(task: Owned): string | null {
  const assignee = (task.assignee_name ?? '').trim().toLowerCase()
  if (assignee) {
    const agent = TASK_OWNER_HINT_WORDS.find(
      ({ id, name }) => id === assignee || name.toLowerCase() === assignee,
    )
    return agent?.id ?? null
  }
  const said = [task.title, task.project ?? '', ...(task.tags ?? [])].join(' ').toLowerCase()
  return (
    TASK_OWNER_HINT_WORDS.find(({ words }) => words.some((word) => said.includes(word)))?.id ?? null
  )
}

export function ownerKindOf(name: string | null, id?: string | null): OwnerKind {
  const known = TASK_OWNER_KINDS.get((name ?? '').toLowerCase())
  return known ?? (id?.startsWith('agent:') ? 'agent' : 'human')
}
