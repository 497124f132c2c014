import { useEffect, useRef } from 'react'
import { kelvoOS } from '../bridge.ts'
import { CORE_CONNECTION, refreshAllRequests, useRequest } from './use-request.ts'

/** The Core's drive may be unplugged, or its folder renamed, while the app runs. */
const LOOK_EVERY_MS = 5000

/** Which Core the app works on, and whether it is there. */
export function useCoreConnection() {
  return useRequest(CORE_CONNECTION, kelvoOS.getCoreConnection, { every: LOOK_EVERY_MS })
}

/** Whether the operator's Core is away. What a stand-in says of itself must not pass for news of it. */
export function useIsCoreAway(): boolean {
  const { value: core } = useCoreConnection()
  if (!core) return false
  return core.missingRoot === core.coreRoot || core.source === 'local-fallback'
}

/** Repeats all requests once the Core is back, since some failed or were answered without it. */
export function useRefreshOnReturn(): void {
  const isCoreAway = useIsCoreAway()
  const wasCoreAway = useRef(isCoreAway)
  useEffect(() => {
    if (wasCoreAway.current && !isCoreAway) void refreshAllRequests()
    wasCoreAway.current = isCoreAway
  }, [isCoreAway])
}
