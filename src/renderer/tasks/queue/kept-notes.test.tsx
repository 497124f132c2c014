// @vitest-environment happy-dom
import { act, createRef, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { enter } from '../../widgets/test-typing.ts'
import { TaskNotes } from '../details/TaskTexts.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'
import { TaskList } from './TaskList.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Without a layout, the list would find no row in view.
vi.mock('virtua', () => ({
  Virtualizer: (list: { data: unknown[]; children: (item: unknown) => ReactNode }) =>
    list.data.map(list.children),
}))

const nothing = () => {}

test('notes typed while earlier ones are saved outlive their editor, saved ones don’t', async () => {
  let answer = (_isSaved: boolean) => {}
  const updateTask = () => new Promise<boolean>((resolve) => (answer = resolve))
  const saved = () => act(async () => answer(true))
  const page = document.createElement('div')
  const root = createRoot(page)
  const taskWith = (notes: string) =>
    ({
      id: 'a',
      title: 'Glaze',
      notes,
      tags: [],
      priority: 'med',
      status: 'open',
    }) as unknown as TaskRecord
  const drawDetails = (notes: string) =>
    act(() => root.render(<TaskNotes task={taskWith(notes)} save={updateTask} />))
  const drawList = (notes: string) =>
    act(() =>
      root.render(
        <TaskList
          ref={createRef()}
          tasks={[taskWith(notes)]}
          queue={{ updateTask } as unknown as TaskQueue}
          ownerOptions={[]}
          todayKey="2026-01-01"
          tomorrowKey="2026-01-02"
          selected={new Set()}
          rollups={new Map()}
          titles={new Map()}
          onToggleSelect={nothing}
          onClearSelection={nothing}
          onOpenDetail={nothing}
          onOpenTerminal={nothing}
          onOpenChat={nothing}
        />,
      ),
    )
  const press = (name: RegExp) =>
    act(async () =>
      [...page.querySelectorAll('button')]
        .find((button) => name.test(button.getAttribute('aria-label') ?? button.textContent))!
        .click(),
    )
  const field = () => page.querySelector('textarea')!
  const type = (text: string) => enter(field(), text)
  async function openAgain(): Promise<string> {
    await press(/^Hide/)
    await press(/^Show and edit/)
    return field().value
  }

  drawDetails('')
  await type('one')
  drawList('one')
  await press(/^Show and edit/)
  await type('one two')
  await saved()
  expect(await openAgain()).toBe('one two')

  await press(/^Save/)
  drawList('one two')
  await press(/^Show and edit/)
  await type('one two three')
  await saved()
  expect(await openAgain()).toBe('one two three')

  await press(/^Save/)
  await saved()
  drawList('changed elsewhere')
  await press(/^Show and edit/)
  expect(field().value).toBe('changed elsewhere')
})
