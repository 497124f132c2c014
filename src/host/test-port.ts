import { readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { chromiumProfile, findChromium } from './find-chromium.mjs'

/** A port that is free at the moment. Another program may take it before it is used. */
export function findFreePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => {
      const address = server.address()
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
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
