import { dequal } from 'dequal'
import { useContext, useRef, useSyncExternalStore } from 'react'
import { PanelSeenContext } from '../widgets/panel-seen.ts'

/** State that lives beside the component tree, so that actions always read what is true now. */
export interface Store<State extends object> {
  get(): State
  /** Tells the listeners only when a value changed. */
  set(patch: Partial<State>): void
  subscribe(listener: () => void): () => void
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial
  const listeners = new Set<() => void>()
  return {
    get: () => state,
    set(patch) {
      const keys = Object.keys(patch) as (keyof State)[]
      if (keys.every((key) => Object.is(state[key], patch[key]))) return
      state = { ...state, ...patch }
      for (const listener of [...listeners]) listener()
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}

/**
 * The state, a part of it or what `select` makes of it. The component is drawn again only when that
 * differs in content, and not while its panel is hidden.
 */
export function useStore<State extends object, Value = State>(
  store: Pick<Store<State>, 'get' | 'subscribe'>,
  select: (state: State) => Value = (state) => state as unknown as Value,
): Value {
  const isSeen = useContext(PanelSeenContext)
  const last = useRef<{ value: Value }>(null)
  return useSyncExternalStore(store.subscribe, () => {
    if (last.current && !isSeen) return last.current.value
    const value = select(store.get())
    if (!last.current || !dequal(last.current.value, value)) last.current = { value }
    return last.current.value
  })
}
