import { useEffect } from 'react'
import { useWorkbench } from '../../workbench/dock-context.ts'
import { useConstellation, useConstellationState } from '../constellation-context.ts'
import type { ConstellationState } from '../screen-state.ts'

const holds = ({ right, bottom }: ConstellationState, types: readonly string[]) =>
  [...right.tabs, ...bottom.tabs].some(({ type }) => types.includes(type))

/** Offers the tour, and ticks the first steps off as the operator takes them. */
export function useFirstLight(active: boolean): void {
  const { guidance } = useConstellation()
  const isFocusMode = useConstellationState(({ focusMode }) => focusMode)
  const isWelcomeTourOpen = useWorkbench(({ tourOpen }) => tourOpen)
  useEffect(() => {
    if (active && !isFocusMode && !isWelcomeTourOpen) guidance.offerTour()
  }, [active, isFocusMode, isWelcomeTourOpen, guidance])

  const node = useConstellationState(({ interactions }) => interactions > 0)
  const file = useConstellationState((state) => holds(state, ['file', 'image']))
  const terminal = useConstellationState((state) => holds(state, ['terminal']))
  const folder = useWorkbench(
    ({ workspaces }) => workspaces?.workspaces.some(({ builtin }) => !builtin) ?? false,
  )
  useEffect(() => {
    if (node) guidance.tick('node')
    if (file) guidance.tick('file')
    if (terminal) guidance.tick('terminal')
    if (folder) guidance.tick('folder')
  }, [node, file, terminal, folder, guidance])
}
