// @vitest-environment happy-dom
import { act, createRef, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { enter } from '../../widgets/test-typing.ts'
import { TaskQuickAddForm } from '../quick-add/TaskQuickAddForm.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'
import { TaskTitleComposer } from './TaskTitleComposer.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let create: () => void
const queue = {
  addTask: () =>
    new Promise((resolve) => {
      create = () => resolve({ task: { title: 'Glaze' } as TaskRecord })
    }),
} as unknown as TaskQueue
const common = { queue, announce: () => {} }

test.each<[string, ReactNode]>([
  [
    'title field',
    <TaskTitleComposer
      key=""
      {...common}
      label=""
      placeholder=""
      fields={{}}
      created=""
      onDone={() => {}}
    />,
  ],
  [
    'form',
    <TaskQuickAddForm
      key=""
      {...common}
      open
      owners={[]}
      todayKey="2026-01-01"
      tomorrowKey="2026-01-02"
      titleRef={createRef()}
      onClose={() => {}}
    />,
  ],
])(
  'the %s takes the focus once a task is created, unless the operator types elsewhere',
  async (_name, composer) => {
    document.body.innerHTML = '<div></div><button></button><input>'
    const [place, button, search] = document.querySelectorAll<HTMLElement>('body > *')
    await act(async () => createRoot(place!).render(composer))
    const title = place!.querySelector('input')!
    const focusedAfter = async (left: HTMLElement) => {
      await enter(title, 'Glaze')
      await act(async () =>
        title.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })),
      )
      left.focus()
      await act(async () => create())
      return document.activeElement
    }
    expect(await focusedAfter(button!)).toBe(title)
    expect(await focusedAfter(search!)).toBe(search)
  },
)
