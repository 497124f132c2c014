/** How long tests wait: only what hangs takes so long, on a busy machine too. */
export const PATIENCE = {
  testTimeout: 90_000,
  hookTimeout: 90_000,
  expect: { poll: { timeout: 30_000 } },
}
