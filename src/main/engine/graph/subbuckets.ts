import { join } from 'node:path'
import { record } from '../../../shared/values.ts'
import { readJson } from '../../application/storage/files.ts'
import { GENERIC_SUBBUCKETS, type SubbucketDef } from './generic-subbuckets.ts'
import type { GraphSkill } from './skills.ts'

export interface Subbucket extends Omit<SubbucketDef, 'match'> {
  match: RegExp
}

/** The Core's own list, else the generic one. Every pattern in it compiles. */
export function loadSubbuckets(coreRoot: string): Subbucket[] {
  const places = ['orrelin-mind/runtime/kelvo', 'kelvo']
  for (const place of places) {
    const { subbuckets } = record(readJson(join(coreRoot, place, 'constellation-config.json')))
    if (!Array.isArray(subbuckets) || subbuckets.length === 0) continue
    try {
      return compileSubbuckets(subbuckets)
    } catch {
      // The next place may hold a list that works.
    }
  }
  return compileSubbuckets(GENERIC_SUBBUCKETS)
}

/** Throws for a pattern that is no regular expression. */
export function compileSubbuckets(list: readonly SubbucketDef[]): Subbucket[] {
  return list.map(({ id, bucket, label, match = '' }) => ({
    id,
    bucket,
    label,
    match: new RegExp(match, 'i'),
  }))
}

/** Narrow groups come before those that would take nearly everything. */
const AUTOMATION_ORDER = [
  'outreach-campaigns',
  'outreach-principals',
  'outreach-crm',
  'creative-content',
  'creative-video',
  'creative-social',
  'growth-paid',
  'growth-performance',
  'research-market',
  'research-aeo',
  'research-news',
  'internal-security',
  'internal-finance',
  'internal-saas',
  'internal-ops',
  'clients-example-a',
  'clients-example-b',
  'personal-people',
  'personal-health',
  'personal-life',
  'mind-skills',
  'mind-agents',
]

interface BinnedAutomation {
  name: string
  agent?: string
  schedule?: string
  purpose?: string
}

export function subbucketForAutomation(
  subbuckets: readonly Subbucket[],
  { name, agent = '', schedule = '', purpose = '' }: BinnedAutomation,
): Subbucket {
  const text = [name, agent, schedule, purpose].join(' ')
  for (const id of AUTOMATION_ORDER) {
    const subbucket = subbuckets.find((candidate) => candidate.id === id)
    if (subbucket?.match.test(text)) return subbucket
  }
  return required(subbuckets, 'internal-ops')
}

export function subbucketForSkill(
  subbuckets: readonly Subbucket[],
  { name, rel, summary }: Pick<GraphSkill, 'name' | 'rel' | 'summary'>,
): Subbucket {
  const text = [name, rel, summary].join(' ')
  const domain = subbuckets.find(({ bucket, match }) => bucket !== 'mind' && match.test(text))
  if (domain) return domain
  const roster = subbuckets.find(({ id }) => id === 'mind-agents')
  return roster?.match.test(text) ? roster : required(subbuckets, 'mind-skills')
}

function required(subbuckets: readonly Subbucket[], id: string): Subbucket {
  const subbucket = subbuckets.find((candidate) => candidate.id === id)
  if (!subbucket) throw new Error(`The Core's constellation-config.json lacks the group "${id}"`)
  return subbucket
}
