import { useSyncExternalStore } from 'react'
import { parseJson } from '../../shared/values.ts'
import { pageState } from '../page-state.ts'
import type { Store } from './store.ts'

/** What the operator chose or did, in every window alike and in the next start. */
interface StoredRecord<Value extends object> extends Pick<Store<Value>, 'get' | 'subscribe'> {
  /** Starts from what all windows have made of it. The same value again changes nothing. */
  change(next: (current: Value) => Value): void
}

/**
 * What is stored may be damaged or missing: `read` makes a whole record of it. `toJson` is for what
 * JSON doesn't know, such as a map.
 */
export function createStoredRecord<Value extends object>(
  key: string,
  read: (stored: unknown) => Value,
  toJson: (value: Value) => unknown = (value) => value,
): StoredRecord<Value> {
  let last: { text: string | null; value: Value } | null = null

  function recordOf(text: string | null): Value {
    if (last?.text !== text) last = { text, value: read(parseJson(text)) }
    return last!.value
  }

  return {
    get: () => recordOf(pageState.read(key)),
    change(next) {
      pageState.change(key, (text) => {
        const current = recordOf(text)
        const value = next(current)
        return value === current ? text : JSON.stringify(toJson(value))
      })
    },
    subscribe: pageState.subscribe,
  }
}

export function useStoredText(key: string): string | null {
  return useSyncExternalStore(pageState.subscribe, () => pageState.read(key))
}
