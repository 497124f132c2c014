import { test } from 'vitest'
import { createTmuxBridge } from '../src/main/terminals/tmux/tmux-bridge.ts'

const tmux = createTmuxBridge('')
await tmux.lookedUp

declare module 'vitest' {
  interface TaskMeta {
    /** What the machine lacks for this test. `npm test` says it at its end. */
    lacking?: string
  }
}

/** A test that is left out where the app too finds no tmux that it can use. */
export function testWithTmux(name: string, run: () => Promise<void>): void {
  test(name, async ({ task, skip }) => {
    if (!tmux.isTmuxAvailable()) {
      task.meta.lacking = 'tmux 3.2 or newer'
      skip(`needs ${task.meta.lacking}`)
    }
    await run()
  })
}
