import { useEffect } from 'react'
import { kelvoOS } from '../../bridge.ts'

const SETTLED_MS = 400
const STALE_MS = 90_000

/** Calls `refresh` after changes of the registry's file, once it has come to rest. */
export function useRegistryChanges(refresh: () => void): void {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const unlisten = kelvoOS.onWorkspaceFilesChanged(({ rel, path }) => {
      if (!/AUTOMATIONS\.md/i.test(`${rel} ${path}`)) return
      clearTimeout(timer)
      timer = setTimeout(refresh, SETTLED_MS)
    })
    return () => {
      clearTimeout(timer)
      unlisten()
    }
  }, [refresh])
}

/** Calls `refresh` when the operator comes back to the window and the last answer is old. */
export function useStaleOnFocus(refresh: () => void, fetchedAt: () => number): void {
  useEffect(() => {
    const onFocus = () => {
      if (Date.now() - fetchedAt() > STALE_MS) refresh()
    }
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [refresh, fetchedAt])
}
