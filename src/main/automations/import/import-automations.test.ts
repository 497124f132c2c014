import { mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../../application/test-folder.ts'
import { deleteAutomation, listAutomations, saveAutomation } from '../local-automations.ts'
import { importAutomations } from './import-automations.ts'
import { friendlyName } from './names.ts'

async function importFrom(files: Record<string, string>, prepare?: (root: string) => void) {
  const root = temporaryFolder(files)
  prepare?.(root)
  const dir = join(root, '.orrelin/automations')
  const importAgain = () => importAutomations(root, dir)
  const result = await importAgain()
  if (!result.ok) throw new Error(result.error)
  const found = new Map(
    (await listAutomations(dir)).map((automation) => [automation.id, automation]),
  )
  return { root, dir, result, found, importAgain }
}

const REGISTRY = `
| Job | Schedule | Owner | Purpose |
| --- | --- | --- | --- |
| Order sync | \`*/20 7-20 * * *\` | Tosk / Vexel | Brings orders in |
| Order sync | every 15 min | system | |
| node scripts/daily-brief.sh | 7:00 daily | Ilvo | Sums up the night |
| 5 7 * * * | manual, on Mondays | | Looks through all the open invoices of the month |
`

const PLIST = (body: string) => `<?xml version="1.0"?><plist><dict>
<key>Label</key><string>ai.workspace.trom-news_digest</string>${body}</dict></plist>`

test('every kind of source becomes disabled drafts', async () => {
  const { result, found, importAgain } = await importFrom({
    'AUTOMATIONS.md': REGISTRY,
    'orrelin-mind/AUTOMATIONS.md': REGISTRY,
    'jobs/digest.plist': PLIST(`
      <key> ProgramArguments </key><array><string>/bin/run</string><string>digest</string></array>
      <key>StartCalendarInterval</key><array>
        <dict><key>Hour</key><integer>7</integer><key>Minute</key><integer>30</integer></dict>
        <dict><key>Hour</key><integer>19</integer></dict></array>`),
    '.github/workflows/nightly.yml': `name: "Nightly checks"
on:
  schedule:
    # - cron: '1 1 1 1 1'
    - cron: '0 3 * * *'
    - cron: "0 4 * * 1" # Mondays
    - cron: '0 4 * *'
  push:
    cron: 0 5 * * *
`,
    'ops/crontab': `MAILTO=x
# comment
@daily backup --all the shop data
@reboot start
@sometimes never
*/5 * * * * run.sh
`,
    'package.json': JSON.stringify({ scripts: { build: 'tsc', 'sync-data': 'node sync.js' } }),
    'node_modules/a/crontab': '@daily never',
  })
  const drafts = [...found.values()].map(({ id, name, schedule, agent }) =>
    [id, name, schedule, agent].join(' | '),
  )
  expect(drafts.sort()).toEqual([
    'cron-crontab-1 | cron: the shop data | 0 0 * * * | oskin',
    'cron-crontab-2 | cron: start | @reboot | oskin',
    'cron-crontab-3 | cron: run.sh | */5 * * * * | oskin',
    'daily-brief | Daily Brief | 0 7 * * * | ilvo',
    'looks-through-all-the-open-invoices-of-the | Looks through all the open invoices of the | manual, on Mondays | oskin',
    'nightly-checks-1 | Nightly checks (1) | 0 3 * * * | oskin',
    'nightly-checks-2 | Nightly checks (2) | 0 4 * * 1 | oskin',
    'npm-sync-data | npm run sync-data |  | oskin',
    'order-sync | Order sync | */20 7-20 * * * | truvo',
    'order-sync-2 | Order sync | */15 * * * * | oskin',
    'workspace-trom-news-digest | trom news digest | 30 7 * * * | wescot',
  ])
  expect([...found.values()].every(({ enabled }) => !enabled)).toBe(true)
  expect(result).toMatchObject({
    imported: 11,
    total: 11,
    bySource: { automationsMd: 4, plist: 1, githubActions: 2, crontab: 3, packageJson: 1 },
  })
  // The second of two that share a name is known by the name of the first.
  expect(await importAgain()).toMatchObject({ ok: true, imported: 0, skipped: 11, total: 11 })
})

test.each([
  ['900', 'every 15 min'],
  ['7200', 'every 2 hours'],
  ['86400', '0 0 * * *'],
  ['90', 'every 90 seconds'],
  ['0', ''],
])('a launchd job every %s seconds has the schedule "%s"', async (seconds, schedule) => {
  const body = `<key>StartInterval</key><integer>${seconds}</integer>`
  const { found } = await importFrom({ 'a.plist': PLIST(body) })
  expect([...found.values()]).toMatchObject([{ schedule }])
})

test('nothing that is there already is touched, and new names pass it by', async () => {
  const present = {
    'order-sync-2.json': '{"id":"order-sync-2","name":"Mine"}',
    'daily-brief.json': '{ a slip',
  }
  const { dir, found, result } = await importFrom({ 'AUTOMATIONS.md': REGISTRY }, (root) =>
    writeFiles(join(root, '.orrelin/automations'), present),
  )
  expect([...found.keys()]).toEqual(expect.arrayContaining(['order-sync', 'order-sync-3']))
  expect(result).toMatchObject({ imported: 3, skipped: 1 })
  for (const [name, content] of Object.entries(present)) {
    expect(readFileSync(join(dir, name), 'utf8')).toBe(content)
  }
})

const crontab = (...lines: string[]) => ({ crontab: lines.join('\n') })
const workflow = (...crons: string[]) => ({
  '.github/workflows/a.yml': `name: Nightly\non:\n  schedule:\n${crons.map((cron) => `  - cron: ${cron}`).join('\n')}`,
})
const registry = (...rows: string[]) => ({
  'AUTOMATIONS.md': ['Name | Schedule | Purpose', ...rows].map((row) => `| ${row} |`).join('\n'),
})
const REWRITTEN = { schedule: '0 1 * * *', purpose: 'Mine', prompt: 'Mine' }

interface Reimport {
  before: Record<string, string>
  after: Record<string, string>
  /** What the operator did to a definition in between; null deletes it. */
  changed?: Record<string, object | null>
  /** What the second import adds, by what it was told to do. */
  added: string[]
}

test.each<[string, Reimport]>([
  [
    'a line on top of a crontab',
    {
      before: crontab('@daily a', '@daily b'),
      after: crontab('@daily c', '@daily a', '@daily b'),
      added: ['c'],
    },
  ],
  [
    'a line in the place of another',
    {
      before: crontab('@daily a', '@daily b'),
      after: crontab('@daily c', '@daily b'),
      added: ['c'],
    },
  ],
  [
    'a line with another time',
    { before: crontab('@daily a'), after: crontab('@weekly a'), added: [] },
  ],
  [
    'a command that runs once more',
    { before: crontab('@daily a'), after: crontab('0 5 * * * a', '@daily a'), added: ['a'] },
  ],
  [
    'a line behind one whose definition was rewritten',
    {
      before: crontab('@daily a'),
      changed: { 'cron-crontab-1': REWRITTEN },
      after: crontab('@daily a', '@daily b'),
      added: ['b'],
    },
  ],
  [
    'a line whose definition was deleted',
    {
      before: crontab('@daily a', '@daily b'),
      changed: { 'cron-crontab-1': null },
      after: crontab('@daily a', '@daily b'),
      added: ['a'],
    },
  ],
  [
    'a workflow that gains a time',
    {
      before: workflow('0 3 * * *'),
      after: workflow('0 4 * * *', '0 3 * * *'),
      added: ['0 4 * * *'],
    },
  ],
  [
    'a workflow that loses a time',
    { before: workflow('0 4 * * *', '0 3 * * *'), after: workflow('0 3 * * *'), added: [] },
  ],
  [
    'a second row of the same name',
    {
      before: registry('Sync | 7:00 daily | a'),
      after: registry('Sync | 8:00 daily | b', 'Sync | 7:00 daily | a'),
      added: ['b'],
    },
  ],
  [
    'a row with another time and purpose',
    {
      before: registry('Sync | 7:00 daily | a'),
      after: registry('Sync | 8:00 daily | b'),
      added: [],
    },
  ],
  [
    'a row that gives way to another year’s',
    {
      before: registry('Fair 2025 | manual |'),
      after: registry('Fair 2026 | manual |'),
      added: ['Run the "Fair 2026" automation.'],
    },
  ],
  [
    'a row that the operator wrote down before',
    {
      before: {},
      changed: { sync: { id: 'sync', name: 'Own', enabled: true, agent: 'oskin', ...REWRITTEN } },
      after: registry('Sync | 7:00 daily | a'),
      added: [],
    },
  ],
])('importing again after %s', async (_case, { before, after, changed = {}, added }) => {
  const { root, dir, importAgain } = await importFrom(before)
  for (const [id, change] of Object.entries(changed)) {
    const found = (await listAutomations(dir)).find((automation) => automation.id === id)
    if (change) saveAutomation(dir, { ...found, ...change })
    else await deleteAutomation(dir, id)
  }
  const kept = await listAutomations(dir)
  writeFiles(root, after)
  const { written = [] } = await importAgain()
  const all = await listAutomations(dir)
  expect(all).toEqual(expect.arrayContaining(kept))
  const prompts = all.filter(({ id }) => written.includes(id)).map(({ prompt }) => prompt)
  expect(prompts.map((prompt) => prompt.replace(/^.*(?:: |cron )|\)\.$/g, ''))).toEqual(added)
  expect(await importAgain()).toMatchObject({ imported: 0 })
})

test('days and months may have names in cron files', async () => {
  const { found } = await importFrom({
    ...crontab('0 9 1 JAN,jul * taxes', '0 9 * * Fri-Sun fair', 'now and then run the shop'),
    ...workflow('0 4 * * MON'),
  })
  expect([...found.values()].map(({ schedule }) => schedule)).toEqual([
    '0 9 * * 5-7',
    '0 9 1 1,7 *',
    '0 4 * * 1',
  ])
})

test('secrets stay where they are, and still tell whose a job is', async () => {
  const { dir } = await importFrom({
    crontab: '@daily curl -H "Authorization: Bearer abc123def" API_KEY=hunter22 ilvo-inbox',
    'a.plist': PLIST(`<key>ProgramArguments</key><array>
      <string>SHOP_TOKEN=hunter22 horse staple</string><string>sync</string></array>`),
    'package.json': '{"scripts":{"poll":"DB_PASSWORD=hunter22 node poll.js"}}',
    'AUTOMATIONS.md':
      '| Name | Schedule |\n| --- | --- |\n| SHOP_TOKEN=hunter22 | API_KEY=hunter22 hourly |',
  })
  const names = readdirSync(dir)
  const content = names.map((name) => readFileSync(join(dir, name), 'utf8')).join()
  expect(names).toHaveLength(4)
  expect(names.join() + content).not.toMatch(/hunter22|staple|abc123def/)
  expect(content).toContain('"agent": "ilvo"')
})

test('hostile folders cost little and lead nowhere else', async () => {
  const elsewhere = temporaryFolder({ 'outside.plist': PLIST(''), 'a.yml': "- cron: '0 1 * * *'" })
  const { found, result } = await importFrom(
    {
      'binary.plist': 'bplist00\0\u0001\u0002',
      'cut.plist': `${PLIST('<key>StartInterval</key><integer>60')}`.slice(0, 150),
      'endless.plist': '<key'.repeat(200_000),
      'one-word.plist': `<${'a'.repeat(500_000)}`,
      'jobs.cron': '@daily run the shop\n'.repeat(100_000),
      'a/AUTOMATIONS.md': '',
      'AUTOMATIONS.md': `| Name | Schedule |\n| ${'a.'.repeat(200_000)} | ${'1:1'.repeat(100_000)} |`,
      'package.json': '{"scripts":[',
    },
    (root) => {
      symlinkSync(join(elsewhere, 'outside.plist'), join(root, 'outside.plist'))
      symlinkSync(join(root, 'cut.plist'), join(root, 'inside.plist'))
      symlinkSync(join(root, 'loop.plist'), join(root, 'loop.plist'))
      symlinkSync(root, join(root, 'circle'))
      mkdirSync(join(root, '.github'))
      symlinkSync(elsewhere, join(root, '.github/workflows'))
    },
  )
  expect(result).toMatchObject({
    imported: 1000,
    left: 99_003,
    bySource: { plist: 2, githubActions: 0, automationsMd: 1, packageJson: 0 },
  })
  expect(found.size).toBe(1000)
})

test('what could not be saved is no success', async () => {
  const root = temporaryFolder({ crontab: '@daily run', blocked: '' })
  const result = await importAutomations(root, join(root, 'blocked/automations'))
  expect(result).toMatchObject({
    ok: false,
    error: expect.stringContaining('ENOTDIR'),
    imported: 0,
  })
})

test('a job that is called by its command takes the whole name of the script', () => {
  expect(friendlyName('bash scripts/büro-post.sh', '')).toBe('Büro Post')
})
