// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { taskBrief, taskFolder } from './task-hand-over.ts'

vi.mock('../page-state.ts', () => ({ pageState: {} }))

it.each([
  ['site', '/business/core', '/business/site'],
  [' site ', '/business/core', '/business/site'],
  ['Büro', '/business/core', '/business/Büro'],
  ['a/b', '/business/core', '/business/core'],
  ['..', '/business/core', '/business/core'],
  [null, '/business/core', '/business/core'],
  ['site', '', ''],
  // A label, or a folder that isn't connected.
  ['site-2', '/business/core', '/business/core'],
])('works on project %s in %s at %s', (project, core, folder) => {
  const roots = ['site', 'Büro'].map((name) => ({ path: `/business/${name}`, enabled: true }))
  expect(taskFolder({ project }, core, roots)).toBe(folder)
})

it('tells an agent what the task is', () => {
  const task = { id: '12345678-9', title: 'Budget', due: '2026-01-07', priority: 'high' }
  expect(taskBrief(task as TaskRecord)).toBe(
    'Task: Budget (due 2026-01-07) [high]\n\n(From the Tasks board — task 12345678)',
  )
})
