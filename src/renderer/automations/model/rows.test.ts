import { expect, test } from 'vitest'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { prettifyAutomationName } from '../../../shared/schedules/display-names.ts'
import { describeAutomationOwnerRoute, routeAutomationOwner } from './owner-routes.ts'
import { buildCoreAutomationRows, deriveAutomationStatus } from './rows.ts'

const ITEM: ScheduleItem = {
  name: 'Daily sync',
  agent: 'Hadrel',
  schedule: '7:00 daily',
  cron: '0 7 * * *',
  kind: 'human',
  nextFireMs: 1000,
  purpose: '',
  lastRun: null,
}
const FAILED = { ts: '2026-01-02T07:00:00Z', tMs: 5, label: 'sync', rc: 1 }

test.each([
  ['Oskin COO', 'anything', 'oskin', 'tag'],
  ['Tosk / Vexel', 'anything', 'truvo', 'tag'],
  ['Oskin (COO)', 'Plan the week', 'system', 'system'],
  ['', 'Bravik evening round', 'oskin', 'name'],
  ['', 'Weekly security review', 'ithra', 'keyword'],
  ['', 'Market research', 'truvo', 'keyword'],
  ['Infra team', 'gateway health', 'system', 'keyword'],
])('the owner cell "%s" and the name "%s" lead to %s by %s', (agent, name, owner, via) => {
  const route = routeAutomationOwner({ agent, name })
  expect([route.owner?.id ?? 'system', route.via]).toEqual([owner, via])
})

test('an owner is explained', () => {
  const [row] = buildCoreAutomationRows([{ ...ITEM, agent: 'Infra team', name: 'Gateway health' }])
  expect(row).toMatchObject({ agentName: 'Infra team', agentInitial: 'I', agentId: 'system' })
  expect(describeAutomationOwnerRoute(row!)).toBe(
    'Keyword match in the job name → System (infra job)',
  )
})

test.each([
  ['the newest', { tMs: 9, rc: 0 }, { tMs: 5, rc: 0 }, 9],
  ['a failure', { tMs: 9, rc: 0 }, { tMs: 5, rc: 1 }, 5],
  ['the only one', { tMs: 9, rc: 0 }, null, 9],
])('of the runs at a job’s times, %s is told', (_which, morning, evening, told) => {
  const items = [morning, evening].map((run) => ({
    ...ITEM,
    lastRun: run && { ...FAILED, ...run },
  }))
  const found = [items, items.toReversed()].map((each) => buildCoreAutomationRows(each)[0]?.lastRun)
  expect(found).toMatchObject([{ tMs: told }, { tMs: told }])
})

test('times of one job are one row, other jobs never share an element', () => {
  const rows = buildCoreAutomationRows([
    ITEM,
    {
      ...ITEM,
      schedule: '19:00 daily',
      cron: '0 19 * * *',
      nextFireMs: 500,
      purpose: 'Twice',
      lastRun: FAILED,
    },
    { ...ITEM, nextFireMs: 2000 },
    { ...ITEM, name: 'daily-sync' },
    { ...ITEM, agent: 'Oskin' },
  ])
  expect(rows).toMatchObject([
    {
      schedule: '7:00 daily',
      cron: expect.stringContaining('0 7 * * *\n0 19 * * *'),
      nextFireMs: 500,
      purpose: 'Twice',
      status: 'failed',
    },
    { name: 'daily-sync', status: 'active' },
    { agentId: 'oskin' },
  ])
  expect(new Set(rows.map(({ domId }) => domId)).size).toBe(3)
})

test.each([
  [{ coreStatus: 'dead' }, 'failed'],
  [{ coreStatus: 'live', nextFireMs: null }, 'active'],
  [{ coreStatus: 'live', lastRun: FAILED }, 'failed'],
  [{ coreStatus: 'unknown' }, 'unscheduled'],
  [{ lastRun: FAILED }, 'failed'],
  [{ lastRun: { ...FAILED, rc: null } }, 'active'],
  [{ kind: 'manual', nextFireMs: null }, 'manual'],
  [{ nextFireMs: null }, 'unscheduled'],
  [{ nextFireMs: null, everyMinutes: 20 }, 'active'],
] as const)('a job with %j is %s', (change, status) => {
  expect(deriveAutomationStatus({ ...ITEM, ...change })).toBe(status)
})

test.each([
  ['local.gmail-sync', 'Gmail sync'],
  ['ai.daily-brief', 'AI daily brief'],
  ['nightly-backup', 'Nightly backup'],
  ['constructor', 'Constructor'],
  ['my job.sh now', 'my job.sh now'],
  ['...', '...'],
])('the label "%s" reads "%s"', (label, name) => {
  expect(prettifyAutomationName(label)).toBe(name)
})
