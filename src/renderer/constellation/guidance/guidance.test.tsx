// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { pageState } from '../../page-state.ts'
import { forgetAll } from '../../test-page-state.ts'
import { createStore } from '../../workbench/store.ts'
import { initialConstellation } from '../screen-state.ts'
import { ConstellationTour } from './ConstellationTour.tsx'
import { storedChecklist, storedLegend, storedTour, tourStepToOpen } from './first-light.ts'
import { createGuidance } from './guidance-actions.ts'

beforeEach(forgetAll)

const store = (name: string, value: string) =>
  pageState.write(`orrelin.constellation.${name}.v1`, value)

test.each([
  ['nothing', null, 0],
  ['a later release', '{"lastStep": 7}', 3],
  ['another shape', '{"lastStep": "x", "skipped": "yes", "completedAt": "soon"}', 0],
  ['damage', '{"lastStep":', 0],
  ['a skipped tour', '{"skipped": true}', null],
  ['a finished tour', '{"completedAt": 5}', null],
])('after %s the tour opens at the right step', (_name, stored, step) => {
  if (stored) store('tour', stored)
  expect(tourStepToOpen(storedTour.get())).toBe(step)
})

test('the first steps are ticked for good, the tour also by an earlier finish', () => {
  store('checklist', '{"done": {"node": true, "file": 1}, "dismissed": "no"}')
  store('tour', '{"completedAt": 5}')
  store('legend', '[]')
  expect(storedLegend.get().collapsed).toBe(false)
  expect(storedChecklist.get()).toEqual({
    done: { tour: true, node: true, file: false, terminal: false, folder: false },
    dismissed: false,
  })
  const state = createStore(initialConstellation())
  createGuidance(state).tick('folder')
  expect(storedChecklist.get().done).toMatchObject({ node: true, folder: true, file: false })
})

test('the tour goes on with the first node clicked after it asked for one', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const onStep = vi.fn()
  const root = createRoot(document.createElement('div'))
  const show = (step: number, interactions: number) =>
    act(async () =>
      root.render(
        <ConstellationTour
          step={step}
          interactions={interactions}
          isFolderGraph
          onStep={onStep}
          onSkip={() => {}}
          onFinish={() => {}}
          onConnectFolder={() => {}}
        />,
      ),
    )
  await show(0, 3)
  await show(1, 4)
  expect(onStep).not.toHaveBeenCalled()
  await show(1, 5)
  expect(onStep.mock.calls).toEqual([[2]])
  act(() => root.unmount())
})
