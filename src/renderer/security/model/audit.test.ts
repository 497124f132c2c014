import { expect, test } from 'vitest'
import { describeAuditRowCount, logWindow } from './audit-count.ts'
import { type AuditRow, groupCommandLogRuns } from './audit-runs.ts'

const started = { runId: 'r', event: 'command.started', label: 'Swap', ts: '1', command: 'swap' }
const exited = { runId: 't', event: 'terminal.exited' }

test.each<[string, AuditRow[], object]>([
  [
    'a finished run',
    [{ ...started, event: 'command.completed', exitStatus: 0 }, started],
    {
      status: 'ok',
      exitStatus: 0,
    },
  ],
  [
    'a run that never started',
    [{ ...started, event: 'command.failed', exitStatus: 0 }, started],
    {
      status: 'failed',
      exitStatus: null,
    },
  ],
  [
    'a failure without a status',
    [{ ...started, event: 'chat.failed' }],
    {
      status: 'failed',
      exitStatus: 1,
    },
  ],
  ['a run that is under way', [started], { status: 'incomplete', exitStatus: null }],
  ['a single action', [{ runId: 's', event: 'file.saved', exitStatus: 0 }], { status: 'ok' }],
  ['a terminal whose program failed', [{ ...exited, exitStatus: 137 }], { status: 'failed' }],
  [
    'a terminal that the app ended',
    [{ ...exited, exitStatus: 137, closed: true }],
    { status: 'ok', exitStatus: null },
  ],
  ['a terminal that was closed', [{ ...exited, exitStatus: 129 }], { status: 'ok' }],
  [
    'a command that hung up',
    [{ ...started, event: 'command.completed', exitStatus: 129 }],
    { status: 'failed' },
  ],
  [
    'a decision',
    [{ kind: 'notification.resolve' }],
    {
      status: 'ok',
      label: 'notification.resolve',
    },
  ],
  [
    'a line that is no row',
    [{ invalid: true, line: '{' }],
    {
      status: 'incomplete',
      label: 'unlabeled',
    },
  ],
])('%s', (_name, rows, run) => {
  expect(groupCommandLogRuns(rows)).toMatchObject([run])
})

test('runs stand in the order of their newest rows', () => {
  const rows = [{ runId: 'b' }, {}, { runId: 'a' }, { runId: 'b', label: 'B' }, {}]
  expect(groupCommandLogRuns(rows).map(({ key, label }) => `${key} ${label}`)).toEqual([
    'run-b B',
    'solo-1 unlabeled',
    'run-a unlabeled',
    'solo-4 unlabeled',
  ])
})

test.each([
  [{ total: 25, windowed: 20 }, '25', 'full log'],
  [{ total: 5, windowed: 20 }, '20+', 'tail window'],
  [{ windowed: 19 }, '19', null],
  [{ fullLog: logWindow(80), windowed: 20 }, '80+', 'tail window'],
  [{ fullLog: logWindow(12), windowed: 12 }, '12', 'full-log read'],
  [{ fullLog: logWindow(3), windowed: 12 }, '12', null],
  [{ snapshotTail: 30 }, '30+', 'tail window'],
  [{}, '0', null],
])('rows known as %j are told as %s', (known, value, note) => {
  const nothing = { total: null, fullLog: null, windowed: null, snapshotTail: 0 }
  expect(describeAuditRowCount({ ...nothing, ...known })).toMatchObject({ value, note })
})

test('rows without a run keep their keys while newer ones come in', () => {
  const rows = [{ lineNumber: 9 }, { lineNumber: 8 }]
  const keysOf = (shown: AuditRow[]) => groupCommandLogRuns(shown).map(({ key }) => key)
  expect(keysOf([{ lineNumber: 10 }, ...rows]).slice(1)).toEqual(keysOf(rows))
})
