import { kelvoOS } from '../bridge.ts'
import { useRequest } from './use-request.ts'

/** Drives are unplugged, and folders renamed, while the app runs. */
const LOOK_EVERY_MS = 5000

/** Which Core the app works on, and whether it is there. */
export function useCoreConnection() {
  return useRequest('core-connection', kelvoOS.getCoreConnection, { every: LOOK_EVERY_MS })
}

/** Nothing can be told then of the Core that the app works on. */
export function useIsCoreAway(): boolean {
  const { value: core } = useCoreConnection()
  return core !== undefined && core.missingRoot === core.coreRoot
}
