import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cacheFor } from './cache-for.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('an answer serves all who ask within its time, a failure only those who wait for it', async () => {
  const work = vi.fn<() => number>()
  const ask = cacheFor(1000, work)
  work.mockImplementationOnce(() => {
    throw new Error('busy')
  })
  const failed = [ask(), ask()]
  await expect(Promise.allSettled(failed)).resolves.toMatchObject(
    Array(2).fill({ status: 'rejected' }),
  )

  work.mockReturnValueOnce(1).mockReturnValueOnce(2)
  expect(await Promise.all([ask(), ask()])).toEqual([1, 1])
  await vi.advanceTimersByTimeAsync(999)
  expect(await ask()).toBe(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(await ask()).toBe(2)
})
