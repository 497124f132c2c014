// @vitest-environment happy-dom
import { act, useContext, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { PageFold } from './PageFold.tsx'

const life: string[] = []
function Screen() {
  const isSeen = useContext(PanelSeenContext)
  useEffect(() => void life.push(isSeen ? 'seen' : 'rests'), [isSeen])
  useEffect(() => () => void life.push('ended'), [])
  return null
}

test('a fold mounts its screen with the first look, and ends nothing in it when it closes', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <PageFold storageKey="fold" label="Team" summary="">
        {() => <Screen />}
      </PageFold>,
    ),
  )
  expect(life).toEqual([])
  const press = () => act(async () => page.querySelector('button')!.click())
  await press()
  await press()
  await press()
  expect(life).toEqual(['seen', 'rests', 'seen'])
})
