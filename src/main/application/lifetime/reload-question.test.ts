import { expect, test, vi } from 'vitest'
import type { HostWindow } from '../../../host/api.ts'
import { createManualClock } from '../test-clock.ts'
import { createReloadQuestion } from './reload-question.ts'

const BUSY = undefined

test.each([
  [
    'what ends is named, what outlives the page is not',
    [{ name: 'Build', sessionId: 'own' }, { name: 'Cloud', sessionId: 'tmux' }, { name: 'Lumo' }],
    'Build and Lumo will end.',
  ],
  ['what no tab asks about needs no question', [], null],
  ['a page that hangs is asked about all the same', BUSY, 'Its terminals and agents will end.'],
])('%s', async (_name, work, detail) => {
  const clock = createManualClock()
  const showMessageBox = vi.fn(async (_box: { detail?: string }) => 1)
  const reload = vi.fn()
  const page = {
    send: () => work && question.handlers['kelvo:tellRunningWork'](page as never, work),
  }
  const window = { page, reload } as unknown as HostWindow
  const question = createReloadQuestion({ host: { showMessageBox } } as never, {
    endingWith: () => ['own'],
    clock,
  })
  // Pressed twice, it asks once.
  expect([question.mayReload(window), question.mayReload(window)]).toEqual([false, false])
  await clock.advance(5000)
  expect(showMessageBox.mock.calls.map(([box]) => box.detail)).toEqual(detail ? [detail] : [])
  expect(reload).toHaveBeenCalledTimes(detail ? 0 : 1)
})
