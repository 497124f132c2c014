// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { NameField } from '../../widgets/NameField.tsx'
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
  const answers: ((isSaved: boolean) => void)[] = []
  const save = vi.fn(
    (_text: string, _base: string) => new Promise<boolean>((resolve) => answers.push(resolve)),
  )
  let draft = {} as ReturnType<typeof useDraft>
  const field = mount(({ stored }: { stored: string }) => {
    draft = useDraft(stored, save)
    return null
  })
  const type = (value: string) => act(() => draft.onChange({ target: { value } }))
  const leave = () => act(async () => draft.onBlur())
  field.draw({ stored: 'old' })
  type('old?')
  type('old')
  field.draw({ stored: 'changed elsewhere' })
  await leave()
  expect(draft.value).toBe('changed elsewhere')
  expect(save).not.toHaveBeenCalled()

  type('typed')
  field.draw({ stored: 'changed again' })
  expect(draft.value).toBe('typed')
  await leave()
  // The first save takes its time.
  type('typed more')
  await leave()
  await act(async () => answers[0]!(true))
  await leave()
  expect(draft.value).toBe('typed more')
  type('typed at last')
  field.unmount()
  expect(save.mock.calls).toEqual([
    ['typed', 'changed elsewhere'],
    ['typed more', 'typed'],
    ['typed at last', 'typed more'],
  ])
})

it('leaves a name alone that nobody has touched, whatever it has become', () => {
  const [save, cancel] = [vi.fn(), vi.fn()]
  const page = document.body.appendChild(document.createElement('div'))
  const open = (value: string) => (
    <NameField label="Name" value={value} onSave={save} onCancel={cancel} />
  )
  const root = createRoot(page)
  act(() => root.render(open('old')))
  act(() => root.render(open('changed elsewhere')))
  act(() => page.querySelector('input')!.blur())
  act(() => root.unmount())
  expect([save.mock.calls.length, cancel.mock.calls.length]).toEqual([0, 1])
})
