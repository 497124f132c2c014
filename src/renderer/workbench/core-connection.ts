import { useEffect, useRef } from 'react'
import { kelvoOS } from '../bridge.ts'
import { CORE_CONNECTION, refreshAllRequests, useRequest } from './use-request.ts'

/** Drives are unplugged, and folders renamed, while the app runs. */
const LOOK_EVERY_MS = 5000

/** Which Core the app works on, and whether it is there. */
export function useCoreConnection() {
  return useRequest(CORE_CONNECTION, kelvoOS.getCoreConnection, { every: LOOK_EVERY_MS })
}

/** Nothing can be told then of the operator's Core, and a stand-in's health would pass for its own. */
export function useIsCoreAway(): boolean {
  const { value: core } = useCoreConnection()
  if (!core) return false
  return core.missingRoot === core.coreRoot || core.source === 'local-fallback'
}

/** Whatever failed while the Core was away, or was answered without it, is asked for anew. */
export function useRefreshOnReturn(): void {
  const isCoreAway = useIsCoreAway()
  const wasCoreAway = useRef(isCoreAway)
  useEffect(() => {
    if (wasCoreAway.current && !isCoreAway) void refreshAllRequests()
    wasCoreAway.current = isCoreAway
  }, [isCoreAway])
}
