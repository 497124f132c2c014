/** How long tests wait: only what hangs takes so long, on a busy machine too. */
export const PATIENCE = {
  testTimeout: 90_000,
  hookTimeout: 90_000,
  expect: { poll: { timeout: 30_000 } },
}

/** For tests that start the app: several apps may share the machine, which may have few processors. */
export const APP_PATIENCE = {
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 60_000 } },
}
