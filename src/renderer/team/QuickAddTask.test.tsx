// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { enter } from '../widgets/test-typing.ts'
import { createStore } from '../workbench/store.ts'
import { TeamQuickAddTask } from './QuickAddTask.tsx'
import { TeamScreenContext } from './screen/team-context.ts'

vi.mock('../bridge.ts', () => ({ kelvoOS: { teamList: async () => ({ ok: true, members: [] }) } }))

test.each([
  ['nothing more is typed', false],
  ['the next title is typed', true],
  ['it is closed and opened anew', true],
])('a slow store takes a task, and the form stays if %s: %s', async (meanwhile, stays) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  let answer = (_answer: object) => {}
  const taskAdd = () =>
    new Promise((resolve) => {
      answer = resolve
    })
  const state = createStore({ isAddingTask: true })
  const screen = { state, bridge: { taskAdd }, announce() {} }
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  const draw = (key: string) =>
    act(async () =>
      root.render(
        <TeamScreenContext value={screen as never}>
          <TeamQuickAddTask key={key} />
        </TeamScreenContext>,
      ),
    )
  const type = (text: string) => enter(page.querySelector('input'), text)

  await draw('first')
  await type('Write to the baker')
  await act(async () => page.querySelector('button')!.click())
  if (meanwhile.includes('anew')) await draw('second')
  if (stays) await type('Order clay')
  await act(async () => answer({ ok: true }))
  expect(state.get().isAddingTask).toBe(stays)
  if (stays) expect(page.querySelector('button')!.disabled).toBe(false)
})
