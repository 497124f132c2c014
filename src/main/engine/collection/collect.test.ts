import { execFileSync } from 'node:child_process'
import { mkdirSync, rmSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestCore } from '../core/test-core.ts'
import { createCollector } from './collect.ts'
import { parseDecisionQueue, parsePriorities, readOutreach } from './documents.ts'
import { buildFreshness } from './freshness.ts'
import { rememberKeyFiles } from './key-files.ts'
import { readHeartbeat } from './repositories.ts'
import { createRunReader } from './runs.ts'
import { buildSchedule } from './schedule.ts'

const NOW = new Date(2026, 0, 2, 8, 29)

const REGISTRY = `| Name | Schedule | Purpose |
| --- | --- | --- |
| bravik-daily-digest | 07:00 daily | |
| Leads | 7:30 Mon | Runs scripts/sync_leads.sh each week |
| Unknown | manual | |
`

test('joins each automation with its newest run, whatever the feed calls it', () => {
  const event = (hour: number, label: string, rest = {}) =>
    JSON.stringify({ ts: `2026-01-01T0${hour}:00:00Z`, label, ...rest })
  const frame = createTestCore({
    'AUTOMATIONS.md': REGISTRY,
    'orrelin-mind/runtime/kelvo/runs.jsonl': [
      event(1, 'daily-digest', { rc: 1 }),
      event(2, 'nightly', { commandSlug: 'sync-leads' }),
      event(3, 'daily-digest', { rc: 0, log: 'logs/digest.log' }),
      '{"ts":"2026-01-01T04:00:00Z"}',
      '{"ts":"some day","label":"daily-digest"}',
      'null',
      '{"ts":"2026-01-01T05:00:00Z","label":"daily-dig',
    ].join('\n'),
  })
  const schedule = createRunReader(frame)(buildSchedule(frame, NOW), NOW)
  expect(schedule.items.map(({ name, lastRun }) => [name, lastRun?.ts])).toEqual([
    ['bravik-daily-digest', '2026-01-01T03:00:00Z'],
    ['Leads', '2026-01-01T02:00:00Z'],
    ['Unknown', undefined],
  ])
  expect(schedule.events.map(({ log }) => log)).toEqual([
    join(frame.coreRoot, 'logs/digest.log'),
    null,
    null,
  ])
})

test('takes the schedule from the audited inventory', () => {
  const automations = [
    { id: 'sync', machine: 'studio', trigger: 'every 600s', owningAgent: 'hadrel', notes: 'fast' },
    { id: 'watch', name: 'Watchdog', machine: 'studio', trigger: 'always-on', status: 'live' },
    { id: 'declared', machine: 'none', trigger: '0 7 * * *' },
    { name: 'no id', machine: 'studio' },
    'broken',
  ]
  const frame = createTestCore({
    'AUTOMATIONS.md': REGISTRY,
    'orrelin-mind/automations/inventory.json': JSON.stringify({ automations, generatedAt: 'then' }),
  })
  expect(buildSchedule(frame, NOW)).toMatchObject({
    source: 'inventory',
    generatedAt: 'then',
    total: 2,
    parsed: 1,
    items: [
      { name: 'sync', agent: 'hadrel', purpose: 'studio · fast', coreStatus: 'unknown' },
      { name: 'Watchdog', kind: 'always', nextFireMs: null, coreStatus: 'live' },
    ],
  })
})

test.each([
  ['{"automations": [', 'broken'],
  ['{"automations": {"id": "x"}}', 'no list'],
  ['{"automations": [{"id": "x", "machine": "none"}]}', 'installed nowhere'],
])('falls back to the written registry: %s', (inventory) => {
  const frame = createTestCore({
    'AUTOMATIONS.md': REGISTRY,
    'automations-inventory.json': inventory,
  })
  expect(buildSchedule(frame, NOW)).toMatchObject({ source: 'registry', total: 3, manual: 1 })
})

test("expects the day's decisions at half past eight", () => {
  const frame = createTestCore({ 'reports/executive-decisions-2026-01-03.md': 'Yes.' })
  const row = (now: Date) => buildFreshness(frame, now).at(-1)
  expect(row(NOW)).toMatchObject({ stale: false, note: 'expected 08:30' })
  expect(row(new Date(2026, 0, 2, 8, 30))).toMatchObject({ stale: true, note: 'missing today' })
  expect(row(new Date(2026, 0, 3, 9, 0))).toMatchObject({ stale: false, note: 'posted' })
})

test('misses a key file that was there, and none that this Core never had', () => {
  const frame = createTestCore({
    'agents/registry.json': '{}',
    'inbox/daily_priorities.md': '1. Fire the kiln',
    'data/outreach/smartlead-summary.json': '{}',
    'reports/executive-decisions-2026-01-02.md': 'Yes.',
  })
  const at = new Date(2026, 0, 2, 9, 0)
  const staleRows = () =>
    buildFreshness(frame, at).map(({ label, exists, stale }) => [label, exists, stale])
  const labels = ['daily_priorities', 'smartlead-sync', 'exec-decisions 01-02']
  expect(staleRows()).toEqual(labels.map((label) => [label, true, false]))
  rememberKeyFiles(frame.coreRoot, buildFreshness(frame, at))
  for (const folder of ['inbox', 'data', 'reports']) {
    rmSync(join(frame.coreRoot, folder), { recursive: true })
  }
  expect(staleRows()).toEqual(labels.map((label) => [label, false, true]))
})

test("a site's freshness targets replace and extend the general ones", () => {
  const frame = createTestCore(
    { 'inbox/daily_priorities.md': 'x', 'plan.md': 'x' },
    {
      extraFreshnessTargets: [
        { label: 'executive_context', rels: ['plan.md'] },
        { label: 'not begun', rels: ['never-written.md'], staleAfterH: 1 },
        { label: 'no list' },
        'broken',
      ],
    },
  )
  const twoDaysAgo = new Date(NOW.getTime() - 48 * 3_600_000)
  for (const file of ['inbox/daily_priorities.md', 'plan.md']) {
    utimesSync(join(frame.coreRoot, file), twoDaysAgo, twoDaysAgo)
  }
  expect(buildFreshness(frame, NOW).map(({ label, stale }) => [label, stale])).toEqual([
    ['daily_priorities', true],
    ['executive_context', false],
    ['not begun', true],
  ])
})

test("reads the operator's own priorities and the queued decisions", () => {
  const frame = createTestCore(
    {
      'inbox/daily_priorities.md': `# 2026-01-02
**Oskin**
1. Not mine
**m. quill**
1. ⚡ Call **the** [bank](x.md)
2. • ${'long '.repeat(20)}
- no item
3. Third
4. Fourth
  **Truvo**
5. Not mine either
`,
      'inbox/decision-queue.md':
        '### Before\n##  active  Queue\n### One `kiln`\ntext\n### Two\n### Three\n## Done\n### Old\n',
    },
    { operatorName: 'M. Quill' },
  )
  expect(parsePriorities(frame, NOW.getTime())).toMatchObject({
    dateLabel: '2026-01-02',
    operatorItems: ['Call the bank', 'long '.repeat(14), 'Third'],
  })
  expect(parseDecisionQueue(frame)).toEqual({
    exists: true,
    queued: 3,
    items: ['One kiln', 'Two', 'Three'],
  })
})

test.each([
  ['{"status":"missing_key"}', 'not configured'],
  ['{"aggregate":{"sent":120,"replies":4}}', '120 sent · 4 reply'],
  ['{"status":"ok","aggregate":{"sent":0,"open":3}}', '0 sent · 3 open'],
  ['{"campaigns":[1,2]}', '2 campaigns'],
  ['{"campaigns":', 'parse error'],
  ['null', 'parse error'],
])('sums up the outreach file %s', (content, line) => {
  const frame = createTestCore({ 'data/outreach/mail.json': content })
  expect(readOutreach(frame, 'mail.json', 'Mail').line).toBe(line)
})

test('counts the commits of the repositories beside the Core once each', async () => {
  const frame = createTestCore({}, { remoteAuthorPattern: '^runtime' })
  const repository = join(frame.workspaceRoot, 'shop')
  mkdirSync(repository)
  symlinkSync(repository, join(frame.workspaceRoot, 'linked-shop'))
  const git = (...args: string[]) => execFileSync('git', args, { cwd: repository })
  git('init', '--quiet')
  for (const author of ['Mara', 'Runtime']) {
    const identity = ['-c', `user.name=${author}`, '-c', 'user.email=x@example.com']
    git(...identity, 'commit', '--quiet', '--allow-empty', '--message', `By | ${author}`)
  }
  mkdirSync(join(frame.workspaceRoot, 'broken', '.git'), { recursive: true })
  expect(await readHeartbeat(frame)).toMatchObject({
    total: 2,
    repos: [
      { repo: 'shop', commits: 2, mac: 1, mini: 1, last: { subject: 'By | Runtime' } },
      { repo: 'broken', commits: 0, last: null, err: true },
    ],
    lastOverall: { repo: 'shop', who: 'Runtime' },
  })
})

test('an empty Core gives a whole model', async () => {
  expect(await createCollector(createTestCore({}))(NOW)).toMatchObject({
    schedule: { total: 0, items: [], events: [] },
    priorities: { exists: false },
    decisions: { exists: false },
    campaigns: [{ line: 'no data file' }, { line: 'no data file' }],
    handoffs: [],
    freshness: [],
    health: { stale: 0, score: 'healthy' },
  })
})
