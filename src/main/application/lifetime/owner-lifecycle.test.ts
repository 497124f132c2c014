import { expect, it } from 'vitest'
import { createOwnerLifecycleGuard } from './owner-lifecycle.ts'

it('tells a page from the same page after a reload', () => {
  const guard = createOwnerLifecycleGuard()
  const page = { isDestroyed: false }
  const before = guard.capture(page)
  expect(guard.isCurrent(before)).toBe(true)
  guard.invalidate(page)
  const after = guard.capture(page)
  expect([guard.isCurrent(before), guard.isCurrent(after)]).toEqual([false, true])
  page.isDestroyed = true
  expect(guard.isCurrent(after)).toBe(false)
  expect(guard.isCurrent(guard.capture(null))).toBe(false)
})
