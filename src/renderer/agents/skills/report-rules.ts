import { searchForm } from '../../../shared/search-form.ts'
import type {
  SkillDriftState,
  SkillGovernanceCounts,
  SkillGovernanceRow,
} from '../../../shared/skills/governance.ts'

type Tone = 'good' | 'bad' | 'warn' | 'neutral'

export const SKILL_DRIFT: Record<SkillDriftState, { label: string; tone: Tone }> = {
  clean: { label: 'Clean', tone: 'good' },
  drifted: { label: 'Drifted', tone: 'bad' },
  unregistered: { label: 'Unregistered', tone: 'warn' },
  'missing-canonical': { label: 'Missing canonical', tone: 'bad' },
  unknown: { label: 'No registry', tone: 'neutral' },
}

type TileFilter = 'all' | 'held' | Exclude<SkillDriftState, 'unknown'>

interface Tile {
  id: TileFilter
  label: string
  count: number
  tone: Tone
}

export function governanceTiles(counts: SkillGovernanceCounts): Tile[] {
  const { total, clean, drifted, unregistered, missingCanonical, held } = counts
  const warnOf = (count: number) => (count > 0 ? 'warn' : 'neutral')
  const tiles: Tile[] = [
    { id: 'all', label: 'Skills', count: total, tone: 'neutral' },
    {
      id: 'clean',
      label: 'Clean',
      count: clean,
      tone: total > 0 && clean === total ? 'good' : 'neutral',
    },
    { id: 'drifted', label: 'Drifted', count: drifted, tone: drifted > 0 ? 'bad' : 'good' },
    { id: 'held', label: 'Held', count: held, tone: warnOf(held) },
    { id: 'unregistered', label: 'Unregistered', count: unregistered, tone: warnOf(unregistered) },
  ]
  if (missingCanonical > 0) {
    const label = 'Missing canonical'
    tiles.push({ id: 'missing-canonical', label, count: missingCanonical, tone: 'bad' })
  }
  return tiles
}

export interface GovernanceFilters {
  tile: TileFilter
  /** Empty for all. */
  owner: string
  search: string
}

export function filterSkills(
  skills: readonly SkillGovernanceRow[],
  { tile, owner, search }: GovernanceFilters,
): SkillGovernanceRow[] {
  const wanted = searchForm(search.trim())
  return skills.filter(
    (skill) =>
      (tile === 'all' || (tile === 'held' ? skill.held : skill.drift === tile)) &&
      (!owner || skill.owner === owner) &&
      [skill.name, skill.owner].some((text) => searchForm(text).includes(wanted)),
  )
}

export function skillForgeStampLabel({ forge, canonicalPresent }: SkillGovernanceRow): string {
  const { kind, stamp } = forge
  if (kind === 'unknown') return canonicalPresent ? 'No stamp' : '—'
  return [kind === 'forged' ? 'Forged' : 'Built', stamp].filter(Boolean).join(' ')
}

export function shaLabel({ drift, shaCurrent, shaExpected }: SkillGovernanceRow): string {
  const short = (sha: string | null) => sha?.slice(0, 10) || '—'
  return drift === 'drifted'
    ? `${short(shaCurrent)} ≠ ${short(shaExpected)}`
    : short(shaCurrent ?? shaExpected)
}
