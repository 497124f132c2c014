import type { Clock } from '../application/clock.ts'
import type { TranscriptClient } from './transcript-client.ts'
import { createTranscriptTasks } from './transcript-tasks.ts'

/** Does the worker's work in this process, in the order asked. */
export function createLocalTranscriptClient(clock: Clock) {
  let tasks = createTranscriptTasks(clock)
  let previous: Promise<unknown> = Promise.resolve()
  function inTurn<Answer>(work: () => Answer | Promise<Answer>): Promise<Answer> {
    const answer = previous.then(work)
    previous = answer.catch(() => {})
    return answer
  }
  return {
    change: (...args) => inTurn(() => tasks.change(...args)),
    end: (...args) => inTurn(() => tasks.end(...args)),
    waitForEnds() {},
    /** As when the worker dies and another takes its place. */
    loseAll() {
      tasks = createTranscriptTasks(clock)
    },
  } satisfies TranscriptClient & { loseAll(): void }
}
