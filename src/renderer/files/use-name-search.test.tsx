// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { FileEntry } from '../../shared/files/types.ts'
import { useNameSearch } from './use-name-search.ts'

const SEARCH_MS = 400
const disk: FileEntry[] = []

vi.mock('../bridge.ts', () => ({
  kelvoOS: {
    async searchWorkspace() {
      const found = [...disk]
      await new Promise((resolve) => setTimeout(resolve, SEARCH_MS))
      return found
    },
  },
}))

const options = { nodeId: 'a', pathOf: () => '', onFailure() {}, onEntered() {} }

function Search({ changes }: { changes: number }) {
  return useNameSearch('letter', { ...options, changes }).found?.length
}

test('what is found follows files that change faster than they are searched', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const page = document.createElement('div')
  const root = createRoot(page)
  const shown = new Set<string>()
  for (let changes = 0; changes < 30; changes += 1) {
    disk.push({} as FileEntry)
    await act(async () => root.render(<Search changes={changes} />))
    await act(() => vi.advanceTimersByTimeAsync(100))
    shown.add(page.textContent)
  }
  expect(shown.size).toBeGreaterThan(3)
})
