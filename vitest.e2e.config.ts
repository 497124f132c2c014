import { defineConfig } from 'vitest/config'
import { PATIENCE } from './stand-ins/patience.ts'

/** Tests that start the real app or a real Chromium. Each file has an app of its own. */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts', 'src/**/*.e2e.test.ts'],
    setupFiles: ['stand-ins/safe-kill.ts'],
    globalSetup: 'stand-ins/bare-machine.ts',
    ...PATIENCE,
    maxWorkers: 4,
  },
})
