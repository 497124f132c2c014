import { expect, test } from 'vitest'
import { ALL_VIEWS } from '../views.ts'
import { filterViews } from './ViewLauncher.tsx'

test.each([
  [' AUTO ', ['Automations', 'Automation Runs']],
  ['grid', ['Constellation']],
  ['constellation', ['Constellation', 'Workspace']],
  ['zzz', []],
])('%j finds %j', (query, labels) => {
  expect(filterViews(ALL_VIEWS, query).map((view) => view.label)).toEqual(labels)
})
