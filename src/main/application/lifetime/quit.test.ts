import { type ChildProcess, spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createOwnedChildren } from '../programs/owned-children.ts'
import { createManualClock } from '../test-clock.ts'
import { createQuit } from './quit.ts'

/** Ends when it gets the signal it obeys. */
function fakeChild(obeys: string) {
  const signals: string[] = []
  const child = Object.assign(new EventEmitter(), {
    pid: 1,
    exitCode: null,
    signalCode: null,
    signals,
    kill(signal: string) {
      signals.push(signal)
      if (signal === obeys) child.emit('close')
      return true
    },
  })
  return child as unknown as ChildProcess & { signals: string[] }
}

function setUp(platform: NodeJS.Platform = 'linux') {
  const clock = createManualClock()
  const children = createOwnedChildren(clock)
  const calls: string[] = []
  const update = { installing: false }
  const call = (name: string) => () => void calls.push(name)
  const endTerminals = () => {
    calls.push('terminals')
    throw new Error('a stop that fails')
  }
  const quit = createQuit({
    host: { stop: async () => call('host')(), relaunch: ({ A }) => call(`relaunch ${A}`)() },
    children,
    clock,
    platform,
    domains: [
      { handlers: {}, stop: call('watchers') },
      { handlers: {}, stop: endTerminals, lastWindowClosed: endTerminals },
      { handlers: {}, stop: call('mail') },
    ],
    isInstallingUpdate: () => update.installing,
    installStagedUpdate: call('install'),
    exit: (code) => call(`exit ${code}`)(),
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return { clock, children, calls, quit, update }
}

test('an idle app quits at once, and only once', async () => {
  const { clock, calls, quit } = setUp()
  quit.requestQuit()
  quit.requestQuit()
  await clock.advance(0)
  quit.stopNow()
  expect(calls).toEqual(['watchers', 'terminals', 'mail', 'host', 'exit 0'])
})

test('a child that traps the terminate signal is killed after 4 s, one started meanwhile too', async () => {
  const { clock, children, calls, quit } = setUp()
  const stubborn = fakeChild('SIGKILL')
  children.register('chat', stubborn)
  quit.requestQuit()
  await clock.advance(1000)
  const newcomer = fakeChild('SIGTERM')
  children.register('pty', newcomer)
  expect(newcomer.signals).toEqual(['SIGTERM'])
  await clock.advance(2999)
  expect(calls).not.toContain('exit 0')
  await clock.advance(1)
  expect(stubborn.signals).toEqual(['SIGTERM', 'SIGKILL'])
  expect(calls.at(-1)).toBe('exit 0')
})

test('a child that nothing ends holds the app back for 6 s', async () => {
  const { clock, children, calls, quit } = setUp()
  children.register('pty', fakeChild('never'))
  quit.requestQuit()
  await clock.advance(5999)
  expect(calls).not.toContain('host')
  await clock.advance(1)
  expect(calls.at(-1)).toBe('exit 0')
})

test('an update is not kept waiting, yet leaves no child behind', () => {
  const { children, calls, quit, update } = setUp()
  const child = fakeChild('SIGKILL')
  children.register('setup', child)
  update.installing = true
  quit.requestQuit()
  expect(child.signals).toEqual(['SIGKILL'])
  expect(calls).toEqual(['watchers', 'terminals', 'mail', 'exit 0'])
})

test('a relaunch ends all work first and hands over the given environment', async () => {
  const { clock, children, calls, quit } = setUp()
  children.register('chat', fakeChild('SIGTERM'))
  quit.requestRelaunch({ A: 'b' })
  await clock.advance(0)
  expect(calls.slice(-3)).toEqual(['host', 'relaunch b', 'exit 0'])
})

test('the last window takes its work with it; macOS stays', async () => {
  const mac = setUp('darwin')
  mac.quit.allWindowsClosed()
  await mac.clock.advance(10_000)
  expect(mac.calls).toEqual(['terminals', 'install'])
  const other = setUp('win32')
  other.quit.allWindowsClosed()
  await other.clock.advance(0)
  expect(other.calls.at(-1)).toBe('exit 0')
})

test('real processes leave the registry when they end, whenever they are entered', async () => {
  const children = createOwnedChildren()
  const ended = spawn('true')
  await once(ended, 'close')
  children.register('chat', ended)
  children.register('chat', spawn('/no/such/program'))
  children.register('chat', spawn('sleep', ['60']), { reason: 'test' })
  expect(children.count()).toBe(2)
  expect(await children.drain()).toBe(true)
})
