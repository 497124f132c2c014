// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useStore } from '../../workbench/store.ts'
import { useQueueFilters } from './use-queue-filters.ts'
import { changeViewPrefs, storedViewPrefs } from './view-preferences.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const outage = { loadedOnce: true, ok: true, status: 'local', failure: 'outage' } as const
const healthy = { loadedOnce: true, ok: true, status: 'supabase', failure: null }

let owner = ''
function Queue({ queue }: { queue: typeof outage | typeof healthy }) {
  const counts = queue === healthy ? [{ label: 'Mara', count: 1 }] : []
  owner = useQueueFilters(queue, counts, useStore(storedViewPrefs)).filters.owner
  return null
}

test.each([
  ['Mara', 'Mara'],
  ['Ben', 'all'],
])('the filter for %s is %s once the team’s tasks have come, late or not', (chosen, restored) => {
  changeViewPrefs({ ownerFilter: chosen })
  const root = createRoot(document.createElement('div'))
  for (const queue of [outage, healthy]) act(() => root.render(<Queue queue={queue} />))
  act(() => root.unmount())
  expect([owner, storedViewPrefs.get().ownerFilter]).toEqual([restored, restored])
})
