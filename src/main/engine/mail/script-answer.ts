import { writeSync } from 'node:fs'
import { startTimeLimit, systemClock } from '../../application/clock.ts'

/**
 * Runs a script for its answer, one line of JSON. It may outlive the app that started it, so it ends
 * itself when it takes too long, and answers into the void.
 */
export async function answerWithin(
  limitMs: number,
  work: () => Promise<{ ok: boolean }>,
): Promise<void> {
  startTimeLimit(systemClock, limitMs, () => process.exit(1))
  const answer = await work()
  try {
    writeSync(1, `${JSON.stringify(answer)}\n`)
  } catch {
    // The app that asked has ended, and nobody reads the answer.
  }
  // Else the process would go on while connections wait for further requests.
  process.exit(answer.ok ? 0 : 1)
}
