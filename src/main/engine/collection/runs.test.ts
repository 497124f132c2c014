import { appendFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestCore } from '../core/test-core.ts'
import { createRunReader } from './runs.ts'
import { buildSchedule } from './schedule.ts'

const FEED = 'orrelin-mind/runtime/kelvo/runs.jsonl'
const NOW = new Date('2026-02-01T00:00:00Z')

const run = (minute: number, label: string, rest = {}) =>
  `${JSON.stringify({ ts: new Date(NOW.getTime() - 1e9 + minute * 60_000), label, rc: 0, ...rest })}\n`

function createFeed(jobs: [name: string, purpose?: string][], feed: string) {
  const rows = jobs.map(([name, purpose = '']) => `| ${name} | every 90 min | ${purpose} |`)
  const frame = createTestCore({
    'AUTOMATIONS.md': ['| Name | Schedule | Purpose |', ...rows].join('\n'),
    [FEED]: feed,
  })
  const attachRuns = createRunReader(frame)
  const file = join(frame.coreRoot, FEED)
  const registry = join(frame.coreRoot, 'AUTOMATIONS.md')
  return { file, registry, read: () => attachRuns(buildSchedule(frame, NOW), NOW) }
}

test('a run that names one job is no other’s, however alike they are called', () => {
  const { read } = createFeed(
    [
      ['Shop report', '`node scripts/shop-report.mjs`'],
      ['Shop report mail', '`node scripts/shop-report.mjs --mail`'],
      ['bravik-stock'],
      ['Backup to the server'],
      ['Other backup', '`scripts/copy.sh`'],
    ],
    run(1, 'app.orrelin.shop-report-mail', { commandSlug: 'shop-report', rc: 2 }) +
      run(2, 'ops.jobs.stock') +
      run(3, 'backup') +
      run(4, 'copy'),
  )
  const { items, events } = read()
  expect(items.map(({ lastRun }) => lastRun && [lastRun.label, lastRun.isGuess])).toEqual([
    null,
    ['app.orrelin.shop-report-mail', false],
    ['ops.jobs.stock', false],
    ['backup', true],
    ['copy', false],
  ])
  expect(events.map(({ jobs }) => jobs)).toEqual([
    ['Other backup'],
    ['Backup to the server'],
    ['bravik-stock'],
    ['Shop report mail'],
  ])
})

test('a busy job hides no other’s last run, and an interval counts from it', () => {
  const busy = Array.from({ length: 3000 }, (_, index) => run(10 + index, 'probe')).join('')
  const { read } = createFeed([['Probe'], ['Weekly']], run(1, 'weekly', { rc: 3 }) + busy)
  const { items, events } = read()
  expect(items[1]?.lastRun).toMatchObject({ rc: 3 })
  const passed = items[1]!.nextFireMs! - items[1]!.lastRun!.tMs
  expect([passed % (90 * 60_000), items[1]!.nextFireMs! > NOW.getTime()]).toEqual([0, true])
  expect([events.length, events[0]?.tMs]).toEqual([80, items[0]?.lastRun?.tMs])
})

test('a job listed later finds its last run, and a run from a wrong clock gives way', () => {
  const late = JSON.stringify({ ts: '2060-01-01T00:00:00Z', label: 'sync', rc: 0 })
  const { read, registry } = createFeed(
    [['Probe']],
    `${late}\n${run(1, 'sync', { rc: 1 })}${run(2, 'sync', { rc: 2 })}${run(3, 'probe')}`,
  )
  expect(read().events.map(({ tMs }) => tMs < NOW.getTime())).toEqual([true, true, true, false])
  appendFileSync(registry, '\n| Sync | 07:00 daily | |')
  const { items, events } = read()
  expect(items.map(({ lastRun }) => lastRun?.rc)).toEqual([0, 2])
  expect(events[1]?.jobs).toEqual(['Sync'])
})

test('the feed may grow by pieces of lines, be rotated, shortened and rewritten', () => {
  const { file, read } = createFeed([['Sync']], run(1, 'sync', { rc: 1 }))
  const codes = () => read().events.map(({ rc }) => rc)
  expect(codes()).toEqual([1])
  const second = run(2, 'sync', { rc: 2, command: 'naïve' })
  const cut = Buffer.from(second).indexOf(0xc3) + 1
  appendFileSync(file, Buffer.from(second).subarray(0, cut))
  expect(codes()).toEqual([1])
  appendFileSync(file, Buffer.from(second).subarray(cut, -1))
  expect(codes()).toEqual([2, 1])
  appendFileSync(file, `\n${run(3, 'sync', { rc: 3 })}`)
  expect(codes()).toEqual([3, 2, 1])

  renameSync(file, `${file}.1`)
  expect(read().items[0]?.lastRun).toBeNull()
  writeFileSync(file, run(4, 'sync', { rc: 4 }) + run(5, 'sync', { rc: 5 }))
  expect(codes()).toEqual([5, 4])
  writeFileSync(file, run(5, 'sync', { rc: 5 }))
  expect(codes()).toEqual([5])
  writeFileSync(file, run(6, 'sync', { rc: 6 }) + run(7, 'sync', { rc: 7 }))
  expect(codes()).toEqual([7, 6])
})
