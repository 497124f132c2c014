// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { enter } from '../widgets/test-typing.ts'
import { WorkspaceDockContext } from '../workbench/dock-context.ts'
import { SearchableTree } from './SearchableTree.tsx'
import { useFolderTreeState } from './use-folder-tree.ts'

vi.mock('../bridge.ts', () => ({
  kelvoOS: { searchWorkspace: () => Promise.reject(new Error('The folder is away')) },
}))

function Tree() {
  return (
    <SearchableTree
      label="Files"
      words={{ field: 'Search', searching: '', empty: '' }}
      tree={useFolderTreeState()}
      entries={[]}
      changes={0}
      nodeId=""
      pathOf={() => ''}
      limit={1}
      onOpenFile={async () => {}}
    />
  )
}

test('a search that fails says why', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <WorkspaceDockContext value={{ actions: {} } as never}>
        <Tree />
      </WorkspaceDockContext>,
    ),
  )
  await enter(page.querySelector('input'), 'letter')
  await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(page.querySelector('[role="alert"]')?.textContent).toBe('The folder is away')
})
