import { defineConfig } from 'vitest/config'

/** Tests that start the real app or a real Chromium. Each file has an app of its own. */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts', 'src/**/*.e2e.test.ts'],
    testTimeout: 30_000,
    hookTimeout: 30_000,
    maxWorkers: 4,
  },
})
