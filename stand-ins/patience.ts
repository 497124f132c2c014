/**
 * How long tests wait: only what hangs takes so long, also where other programs and several apps share
 * few processors.
 */
export const PATIENCE = {
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 60_000 } },
}
