import { createContext, useContext } from 'react'
import { useStore } from '../workbench/store.ts'
import type { Constellation } from './constellation.ts'
import type { ConstellationState } from './screen-state.ts'

/** Holds an object that never changes, so no component is drawn again for it. */
export const ConstellationContext = createContext<Constellation | null>(null)

export function useConstellation(): Constellation {
  const constellation = useContext(ConstellationContext)
  if (!constellation) throw new Error('Drawn outside of a constellation screen')
  return constellation
}

export function useConstellationState<Value>(select: (state: ConstellationState) => Value): Value {
  return useStore(useConstellation().state, select)
}
