// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { ApprovalRecord } from '../../shared/runner/types.ts'
import { useDecisions } from './use-decisions.ts'

const decideRunnerApproval = vi.hoisted(() => vi.fn())
vi.mock('../bridge.ts', () => ({ kelvoOS: { decideRunnerApproval } }))

let decisions: ReturnType<typeof useDecisions>

function Page() {
  decisions = useDecisions(async () => {})
  return null
}

test('an answer stands until the same is asked again, and not for what is asked then', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  decideRunnerApproval.mockResolvedValue({ ok: true, output: 'Recorded.' })
  await act(async () => createRoot(document.createElement('div')).render(<Page />))

  const asked = { id: 'pay', status: 'pending', revision: 'a', writtenMs: 1 } as ApprovalRecord
  await act(() => decisions.decide(asked, 'approve'))
  const decided = { decided: 'approve', output: 'Recorded.' }
  expect(decisions.stateOf(asked)).toMatchObject(decided)
  expect(decisions.stateOf({ ...asked, status: 'approved', writtenMs: 2 })).toMatchObject(decided)
  expect(decisions.stateOf({ ...asked, writtenMs: 3 })).toEqual({})
})
