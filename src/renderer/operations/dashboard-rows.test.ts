import { expect, test } from 'vitest'
import type { OpsIssue } from '../../shared/operations/types.ts'
import { freshnessRows, issueRows } from './dashboard-rows.ts'

test('critical issues come first, and eight are enough', () => {
  const issues = Array.from({ length: 12 }, (_, index) => ({
    automation: `job ${index}`,
    severity: index === 5 || index === 11 ? 'critical' : 'warning',
  })) as OpsIssue[]
  expect(issueRows(issues).map((row) => row.title)).toEqual(
    [5, 11, 0, 1, 2, 3, 4, 6].map((index) => `job ${index}`),
  )
})

test('freshness reads as an age, or says what is missing', () => {
  const row = { label: 'Decisions', exists: true, ageH: 3.1234, stale: false }
  expect(
    freshnessRows([
      row,
      { ...row, ageH: null, stale: true },
      { ...row, exists: false, stale: true, note: 'missing today' },
      { ...row, exists: false, note: 'expected 08:30' },
      { ...row, exists: false },
    ]).map(({ meta, body }) => `${meta}, ${body}`),
  ).toEqual([
    '3.1h old, fresh',
    '?h old, stale',
    'missing, missing today',
    'missing, expected 08:30',
    'missing, no file there',
  ])
})
