import { beforeEach, expect, test } from 'vitest'
import { createTerminalDelivery } from './delivery.ts'

interface FakePage {
  name: string
  isDestroyed: boolean
}

let page: FakePage
let pushes: unknown[]
let paused: boolean
let clock: ReturnType<typeof fakeClock>
let delivery: ReturnType<typeof createTerminalDelivery<FakePage>>

function fakeClock() {
  let now = 0
  let timers: { at: number; work: () => void }[] = []
  let turn: (() => void)[] = []
  return {
    now: () => now,
    nextTurn: (work: () => void) => void turn.push(work),
    after(milliseconds: number, work: () => void) {
      const timer = { at: now + milliseconds, work }
      timers.push(timer)
      return () => {
        timers = timers.filter((other) => other !== timer)
      }
    },
    endTurn() {
      const due = turn
      turn = []
      for (const work of due) work()
    },
    advance(milliseconds: number) {
      now += milliseconds
      const due = timers.filter((timer) => timer.at <= now)
      timers = timers.filter((timer) => timer.at > now)
      for (const timer of due) timer.work()
    },
  }
}

beforeEach(() => {
  page = { name: 'main', isDestroyed: false }
  pushes = []
  paused = false
  clock = fakeClock()
  delivery = createTerminalDelivery<FakePage>({
    ...clock,
    pushData: (_owner, { data, seq }) => void pushes.push([seq, data]),
    pushExit: (_owner, { exitCode, seq }) => void pushes.push([seq, 'exit', exitCode]),
    pause() {
      paused = true
      return true
    },
    resume() {
      paused = false
    },
  })
  delivery.begin('s', page)
})

function print(data: string): void {
  delivery.publishData('s', data)
  clock.endTurn()
  clock.advance(2)
}

test('what was printed before the page asked is replayed once, under its live numbers', () => {
  delivery.publishData('s', 'pro')
  delivery.publishData('s', 'mpt')
  clock.endTurn()
  delivery.publishData('s', '$ ')
  expect(delivery.acknowledge('s', page)).toEqual({
    ok: true,
    events: [
      { seq: 1, kind: 'data', data: 'prompt' },
      { seq: 2, kind: 'data', data: '$ ' },
    ],
    throughSeq: 2,
    truncated: false,
  })
  print('later')
  expect(pushes).toEqual([
    [1, 'prompt'],
    [2, '$ '],
    [3, 'later'],
  ])
  expect(delivery.acknowledge('s', page)).toMatchObject({ events: [], throughSeq: 3 })
})

test('the replay drops the oldest output and keeps the exit', () => {
  for (let event = 0; event < 10; event += 1) print('x'.repeat(51_200))
  delivery.publishExit('s', 3)
  const replay = delivery.acknowledge('s', page)
  expect(replay.truncated).toBe(true)
  expect(replay.events.map((event) => event.seq)).toEqual([3, 4, 5, 6, 7, 8, 9, 10, 11])
  expect(replay.events.at(-1)).toEqual({ seq: 11, kind: 'exit', exitCode: 3 })
  expect(delivery.acknowledge('s', page).error).toBe('not-found')
})

test('a cut replay begins with a whole character', () => {
  print('€'.repeat(140_000))
  const [event] = delivery.acknowledge('s', page).events
  expect(event).toEqual({ seq: 1, kind: 'data', data: '€'.repeat(136_533) })
})

test('an exited session waits a minute for its page', () => {
  delivery.publishExit('s', 0)
  clock.advance(60_000)
  expect(delivery.acknowledge('s', page).error).toBe('not-found')
})

test('only the owner may acknowledge or report', () => {
  const stranger = { name: 'other', isDestroyed: false }
  print('mine')
  expect(delivery.acknowledge('s', stranger).error).toBe('not-owner')
  expect(delivery.acknowledge('s', page).events).toHaveLength(1)
  print('x'.repeat(1_100_000))
  delivery.consumed('s', stranger, 99)
  expect(paused).toBe(true)
})

test('reading stops while the page lags behind and goes on when it has caught up', () => {
  for (let event = 0; event < 10; event += 1) print('x')
  expect(paused).toBe(false)
  delivery.acknowledge('s', page)
  for (let event = 11; event <= 16; event += 1) print('x'.repeat(150_000))
  expect(paused).toBe(false)
  print('x'.repeat(150_000))
  expect(paused).toBe(true)

  clock.advance(1400)
  delivery.consumed('s', page, 13)
  clock.advance(1400)
  expect(paused).toBe(true)
  delivery.consumed('s', page, 14)
  expect(paused).toBe(false)
})

test('a page that never reports gets its output in bursts, never a stuck shell', () => {
  delivery.acknowledge('s', page)
  print('x'.repeat(1_100_000))
  expect(paused).toBe(true)
  clock.advance(1500)
  expect(paused).toBe(false)
  print('x'.repeat(900_000))
  expect(paused).toBe(false)
})

test('a flood is gathered into fewer pushes', () => {
  print('first')
  clock.advance(10)
  delivery.publishData('s', 'a')
  clock.endTurn()
  delivery.publishData('s', 'b')
  clock.endTurn()
  delivery.publishData('s', 'c')
  clock.advance(1)
  expect(pushes).toEqual([
    [1, 'first'],
    [2, 'a'],
    [3, 'bc'],
  ])
})

test('a session begun again under its id starts from nothing', () => {
  delivery.publishData('s', 'old')
  delivery.begin('s', page)
  clock.endTurn()
  print('new')
  expect(pushes).toEqual([[1, 'new']])
})

test.each([
  ['text', 'hello', true],
  [
    'blanks, colours and four characters',
    '\x1b[31m a b\r\n\x1b[0mc \x1b]0;a long title\x07d',
    false,
  ],
  ['five characters in colours', '\x1b[1;31ma\x1b[0mb c d e', true],
])('the activity clock counts visible characters: %s', (_name, output, works) => {
  clock.advance(5)
  print(output)
  expect(delivery.sessionActivity.get('s')).toBe(works ? 5 : undefined)
})
