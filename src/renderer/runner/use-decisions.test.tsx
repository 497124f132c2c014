// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ApprovalRecord } from '../../shared/runner/types.ts'
import { useDecisions } from './use-decisions.ts'

const decideRunnerApproval = vi.hoisted(() => vi.fn())
vi.mock('../bridge.ts', () => ({ kelvoOS: { decideRunnerApproval } }))

const asked = { id: 'pay', status: 'pending', revision: 'a', writtenMs: 1 } as ApprovalRecord
const decided = { decided: 'approve', output: 'Recorded.' }
const reload = vi.fn(async () => {})
let decisions: ReturnType<typeof useDecisions>

function Page() {
  decisions = useDecisions(reload)
  return null
}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  decideRunnerApproval.mockResolvedValue({ ok: true, output: 'Recorded.' })
  await act(async () => createRoot(document.createElement('div')).render(<Page />))
})

test('an answer stands until the same is asked again, and not for what is asked then', async () => {
  await act(() => decisions.decide(asked, 'approve'))
  expect(decisions.stateOf(asked)).toMatchObject(decided)
  expect(decisions.stateOf({ ...asked, status: 'approved', writtenMs: 2 })).toMatchObject(decided)
  expect(decisions.stateOf({ ...asked, writtenMs: 3 })).toEqual({})
})

test('a refresh takes an answer away, also while the list is still read for that answer', async () => {
  const read: (() => void)[] = []
  reload.mockImplementation(() => new Promise((resolve) => void read.push(resolve)))
  await act(async () => void decisions.decide(asked, 'approve'))
  await act(async () => void decisions.refresh())
  expect(decisions.stateOf(asked)).toMatchObject(decided)
  await act(async () => read.forEach((done) => void done()))
  expect(decisions.stateOf(asked)).toEqual({})
})

test('a refresh leaves an answer that was given after it began', async () => {
  let finishRefresh = () => {}
  reload.mockImplementationOnce(() => new Promise((resolve) => (finishRefresh = resolve)))
  reload.mockResolvedValue()
  await act(async () => void decisions.refresh())
  await act(() => decisions.decide(asked, 'approve'))
  await act(async () => finishRefresh())
  expect(decisions.stateOf(asked)).toMatchObject(decided)
})
