import { rm } from 'node:fs/promises'

/**
 * Removes a folder to which programs that were just ended may still write: Chromium does for a moment
 * after its app was killed. With each retry, `rm` removes what came meanwhile, and `rmSync` doesn't.
 */
export function removeFolder(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true, maxRetries: 10 })
}
