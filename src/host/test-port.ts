import { randomInt } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { chromiumProfile, findChromium } from './find-chromium.mjs'

/**
 * A free port outside the range from which systems choose ports by themselves. Another program could be
 * given one of those before the server listens, or while it is down for a test.
 */
export function findFreePort(): Promise<number> {
  const port = randomInt(20_000, 32_000)
  return new Promise((resolve) => {
    const server = createServer()
    server.once('error', () => resolve(findFreePort()))
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(port)))
  })
}

/**
 * For tests that drive the app: where `ORRELIN_OS_DEBUG_PORT` is 0, Chromium chooses its debugging port
 * and keeps it in this file.
 */
export const debugPortFile = (userData: string) =>
  join(chromiumProfile(findChromium(), userData), 'DevToolsActivePort')

/** 0 until it is known. */
export function readDebugPort(userData: string): number {
  try {
    return Number.parseInt(readFileSync(debugPortFile(userData), 'utf8'), 10) || 0
  } catch {
    return 0
  }
}
