/*
 * Asks the security channel about temporary Cores, each built from a map of paths to contents. The
 * tests cover how the canon is read, which surfaces are found, what damaged side files cost, and
 * the two ways in which the whole answer fails.
 */
import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Page } from '../../host/api.ts'
import type { SecurityDiagnostics } from '../../shared/operations/types.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { securityHandlers } from './index.ts'

const CANON = 'orrelin-mind/canon/global/security.md'
const STATUS = 'orrelin-mind/runtime/security/daily-audit-status.json'

function ask(core: string) {
  // One field is enough to see that the diagnostics end up in the answer.
  const diagnostics = () => ({ dangerStates: [] }) as unknown as SecurityDiagnostics
  return securityHandlers({ CORE_ROOT: core }, diagnostics)['kelvo:getSecurity']({} as Page)
}

/**
 * The second, empty `owner` cancels the first, so the default owner is expected. The section
 * starts at a heading of three marks and runs past `### Details`, because only a heading of
 * exactly two marks ends it. The star, the number and the lone dash are no bullets.
 */
const canon = `---
owner: penfra
owner:
last_reviewed: 2026-06-07
---
- no rule
### Hard rules (2026)
- Do **not** print \`secrets\`
* a star
1. a number
  - Ask first
### Details
- Also this
-
## Next
- nor this
`

test.each([
  ['', { owner: 'ithra', lastReviewed: '2026-06-07' }],
  ['with Windows line ends', { owner: 'ithra', lastReviewed: '2026-06-07' }],
  ['without front matter', { owner: 'ithra', status: 'canon', lastReviewed: null }],
])('reads a canon %s', async (kind, fields) => {
  // The first kind has no entry here, so the canon is used as it stands.
  const text = {
    'with Windows line ends': canon.replaceAll('\n', '\r\n'),
    'without front matter': canon.slice(canon.indexOf('- no rule')),
  }[kind]
  const answer = await ask(temporaryFolder({ [CANON]: text ?? canon }))
  expect(answer).toMatchObject({
    ok: true,
    ...fields,
    hardRules: ['Do not print secrets', 'Ask first', 'Also this'],
    humanGates: [],
    dailyAudit: null,
    dangerStates: [],
  })
})

test('names the newest audit and the surfaces that are there', async () => {
  // The settings file lies beside the Core, in the folder above it.
  const core = join(temporaryFolder({ 'WORKSPACE-SECURITY-SETTINGS.md': '' }), 'core')
  const proposals = ['AUDIT-b.md', 'AUDIT-a.md', 'audit-c.md']
  writeFiles(core, {
    [CANON]: '',
    ...Object.fromEntries(proposals.map((name) => [`security/proposals/${name}`, ''])),
  })
  // Gives `audit-c.md` June 9, `AUDIT-a.md` June 8 and `AUDIT-b.md` June 7. The newest is passed
  // over because its prefix is in small letters, so `AUDIT-a.md` is expected.
  for (const [day, name] of proposals.toReversed().entries()) {
    const changed = new Date(Date.UTC(2026, 5, 9 - day))
    utimesSync(join(core, 'security/proposals', name), changed, changed)
  }
  expect((await ask(core)).surfaces).toEqual([
    { label: 'WORKSPACE-SECURITY-SETTINGS.md', present: true },
    { label: 'Daily security sweep (scripts/security-audit-daily.sh)', present: false },
    { label: `Security canon (${CANON})`, present: true },
    { label: 'Latest deep audit: AUDIT-a.md (2026-06-08)', present: true },
  ])
})

test('what the sweep or the registry holds wrongly costs only itself', async () => {
  // The first risk is null and the others are titled 1 to 11, as numbers.
  const risks = Array.from({ length: 12 }, (_, index) => (index ? { title: index } : null))
  const sweep = async (status: string) => {
    const files = {
      [CANON]: '',
      [STATUS]: status,
      'agents/registry.json': '{"humanGates":"money"}',
    }
    const answer = await ask(temporaryFolder(files))
    expect(answer).toMatchObject({ ok: true, humanGates: ['money'] })
    return answer.ok && answer.dailyAudit
  }
  expect(await sweep('{"status":')).toBe(null)
  expect(await sweep('{"topRisks":"many","counts":[1],"totalFindings":"x"}')).toMatchObject({
    status: 'unknown',
    totalFindings: 0,
    counts: {},
    topRisks: [],
    checkErrors: [],
  })
  // The first eight are taken and null is dropped from them, which leaves 1 to 7, now as text.
  const { topRisks } = (await sweep(JSON.stringify({ topRisks: risks }))) || {}
  expect(topRisks?.map(({ title }) => title)).toEqual(['1', '2', '3', '4', '5', '6', '7'])
})

test.each([
  ['a Core without a canon', { 'agents/registry.json': '{}' }, `${CANON} is missing`],
  ['a Core that is away', {}, expect.stringContaining("isn't there at the moment")],
])('%s has no posture', async (_core, files, error) => {
  const answer = await ask(temporaryFolder(files))
  // Compared as a whole: a failed answer carries the error and the empty fields, and nothing that
  // was read before.
  expect(answer).toEqual({
    ok: false,
    error,
    owner: 'ithra',
    hardRules: [],
    humanGates: [],
    surfaces: [],
  })
})
