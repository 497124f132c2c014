import { expect, test } from 'vitest'
import type { SkillGovernanceRow } from '../../../shared/skills/governance.ts'
import { filterSkills, governanceTiles, shaLabel, skillForgeStampLabel } from './report-rules.ts'

const row = (fields: Partial<SkillGovernanceRow>): SkillGovernanceRow => ({
  name: 'scan',
  owner: 'wescot',
  canonicalRel: '',
  canonicalPresent: true,
  forge: { kind: 'unknown', stamp: null, refreshed: null },
  shaCurrent: '0123456789abcdef',
  shaExpected: 'fedcba9876543210',
  drift: 'drifted',
  held: false,
  heldShipCopyStale: false,
  clientClass: null,
  shipWave: null,
  shipPath: null,
  shipCopyPresent: false,
  ...fields,
})

test('a drifted skill shows both digests, a lost one what was expected', () => {
  expect(shaLabel(row({}))).toBe('0123456789 ≠ fedcba9876')
  expect(shaLabel(row({ drift: 'missing-canonical', shaCurrent: null }))).toBe('fedcba9876')
  expect(skillForgeStampLabel(row({}))).toBe('No stamp')
  const forge = { kind: 'forged', stamp: 'Hadrel, March', refreshed: null } as const
  expect(skillForgeStampLabel(row({ forge }))).toBe('Forged Hadrel, March')
})

test('tile, owner and search narrow the list together', () => {
  const rows = [
    row({ held: true }),
    row({ name: 'brief', owner: 'oskin', held: true, drift: 'clean' }),
    row({ name: 'post', drift: 'unregistered' }),
  ]
  const namesFor = (filters: Partial<Parameters<typeof filterSkills>[1]>) =>
    filterSkills(rows, { tile: 'all', owner: '', search: '', ...filters }).map(({ name }) => name)
  expect(namesFor({ tile: 'held', owner: 'wescot' })).toEqual(['scan'])
  expect(namesFor({ tile: 'clean' })).toEqual(['brief'])
  expect(namesFor({ search: ' WESCOT' })).toEqual(['scan', 'post'])
  const counts = { total: 3, clean: 1, drifted: 1, unregistered: 1, held: 2, missingCanonical: 0 }
  expect(governanceTiles(counts).map(({ count, tone }) => `${count} ${tone}`)).toEqual([
    '3 neutral',
    '1 neutral',
    '1 bad',
    '2 warn',
    '1 warn',
  ])
})
