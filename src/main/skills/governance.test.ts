/*
 * Builds small Cores in temporary folders and checks the rows and counts that
 * `computeSkillGovernance` makes of them, then checks `parseForgeStamp` on short texts. The
 * expected digests are worked out here from paths and contents, not with the code under test.
 */
import { createHash } from 'node:crypto'
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { parseForgeStamp } from './forge-stamp.ts'
import { computeSkillGovernance } from './governance.ts'

/**
 * Puts a NUL behind each part, as `governanceShaOfDir` does behind each path and each content. The
 * parts must therefore come as pairs in code unit order: `.hidden/a.bin`, `SKILL.md`, `a.txt`.
 */
const digest = (...parts: string[]) =>
  createHash('sha256')
    .update(parts.map((part) => `${part}\0`).join(''))
    .digest('hex')

test('compares each skill with what the registry expects of it', () => {
  const core = temporaryFolder({
    'agents/wescot/skills/brief/SKILL.md': 'Brief',
    'agents/wescot/skills/brief/.hidden/a.bin': 'a',
    'agents/wescot/skills/brief/a.txt': 'b',
    'agents/truvo/skills/brief/SKILL.md': 'Another brief',
    'agents/truvo/skills/held/SKILL.md': 'Held',
    'agents/truvo/skills/new/SKILL.md': 'New',
    'agents/truvo/skills/single.md': 'No folder',
    '.orrelin/agents/truvo/skills/held/SKILL.md': 'Shipped before it was held',
    '.orrelin/skills-registry.json': JSON.stringify({
      generated: '2026-03-01',
      skills: [
        { name: 'brief', sha: digest('.hidden/a.bin', 'a', 'SKILL.md', 'Brief', 'a.txt', 'b') },
        { name: 'held', shipWave: 0 },
        { name: 'gone', canonical: 'agents/x/skills/gone', shipPath: '../outside' },
        { owner: 'nameless' },
        'damaged',
      ],
    }),
    '.orrelin/skills-scrub-overrides.json': JSON.stringify({
      _meta: { manualReview: true },
      held: { manualReview: true },
      brief: { manualReview: 'no' },
    }),
  })
  // The link isn't among the digest's parts, so `wescot/brief` stays clean only while the walk
  // leaves links out.
  symlinkSync(core, join(core, 'agents/wescot/skills/brief/link'))
  const { skills, ...report } = computeSkillGovernance(core)
  expect(report).toEqual({
    ok: true,
    coreRoot: core,
    registryPresent: true,
    registryGenerated: '2026-03-01',
    overridesPresent: true,
    counts: { total: 5, clean: 1, drifted: 2, unregistered: 1, missingCanonical: 1, held: 1 },
  })
  // One row named `brief` serves both owners: Wescot's folder matches its digest, Truvo's doesn't.
  expect(
    skills.map(({ owner, name, drift, shipCopyPresent }) => [owner, name, drift, shipCopyPresent]),
  ).toEqual([
    ['?', 'gone', 'missing-canonical', false],
    ['truvo', 'brief', 'drifted', false],
    ['truvo', 'held', 'drifted', true],
    ['truvo', 'new', 'unregistered', false],
    ['wescot', 'brief', 'clean', false],
  ])
  // `held` is registered without a digest, hence drifted. Its copy is found at the default place
  // under `.orrelin`, as the row names no `shipPath`.
  expect(skills[2]).toMatchObject({ held: true, heldShipCopyStale: true, shipWave: 0 })
})

test('a Core without a registry still shows its skills', () => {
  const core = temporaryFolder({
    'agents/wescot/skills/brief/SKILL.md': 'Brief',
    '.orrelin/skills-registry.json': '{"skills":{}}',
  })
  // An object in place of the list of skills counts as no registry.
  expect(computeSkillGovernance(core)).toMatchObject({
    registryPresent: false,
    registryGenerated: null,
    overridesPresent: false,
    counts: { total: 1, clean: 0, drifted: 0 },
    skills: [{ drift: 'unknown' }],
  })
})

// A value ends at a line break, `*`, `·` or `|`. That is why `**Forged:** 2026` yields nothing,
// while `Built:` may have its value on the next line.
test.each([
  ['Built: by hand | Forged: 2026-01 · v2', { kind: 'forged', stamp: '2026-01', refreshed: null }],
  ['Unforged: x\nBuilt:\n  Ada*\nRefreshed: —', { kind: 'built', stamp: 'Ada', refreshed: null }],
  ['**Forged:** 2026\nLast refresh: May', { kind: 'unknown', stamp: null, refreshed: 'May' }],
])('reads the stamp of %j', (markdown, stamp) => {
  expect(parseForgeStamp(markdown)).toEqual(stamp)
})
