// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { useDraft } from '../details/use-draft.ts'
import { TASK_DONE_ANIMATION_MS, useStrikeThrough } from './strike.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
afterEach(() => void vi.useRealTimers())

/** Draws a hook's component, again with whatever `draw` is given. */
function mount<Props>(component: (props: Props) => null) {
  const root = createRoot(document.createElement('div'))
  const Component = component as (props: object) => null
  return {
    draw: (props: Props) => act(() => root.render(<Component {...(props as object)} />)),
    unmount: () => act(() => root.unmount()),
  }
}

it('completes a struck task once, and at once when its screen or the page goes', () => {
  vi.useFakeTimers()
  const complete = vi.fn()
  let strike = (_task: TaskRecord) => {}
  const screen = mount(() => {
    strike = useStrikeThrough(complete).strike
    return null
  })
  const [first, second, third] = [{ id: 'a' }, { id: 'b' }, { id: 'c' }] as TaskRecord[]
  screen.draw({})
  act(() => {
    strike(first!)
    strike(first!)
  })
  act(() => void vi.advanceTimersByTime(TASK_DONE_ANIMATION_MS))
  expect(complete.mock.calls).toEqual([[first]])
  act(() => strike(second!))
  act(() => void window.dispatchEvent(new Event('pagehide')))
  expect(complete.mock.calls).toEqual([[first], [second]])
  act(() => strike(third!))
  screen.unmount()
  expect(complete.mock.calls).toEqual([[first], [second], [third]])
  vi.runAllTimers()
  expect(complete).toHaveBeenCalledTimes(3)
})

it('saves a typed text when its field goes, and never an old one', async () => {
  const save = vi.fn(async () => true)
  let draft = {} as ReturnType<typeof useDraft>
  const field = mount(({ stored }: { stored: string }) => {
    draft = useDraft(stored, save)
    return null
  })
  field.draw({ stored: 'old' })
  field.draw({ stored: 'changed elsewhere' })
  expect(draft.value).toBe('changed elsewhere')
  await act(async () => draft.onBlur())
  expect(save).not.toHaveBeenCalled()

  act(() => draft.onChange({ target: { value: 'typed' } }))
  field.draw({ stored: 'changed again' })
  expect(draft.value).toBe('typed')
  field.unmount()
  expect(save.mock.calls).toEqual([['typed', 'changed elsewhere']])
})
