import { expect, test, vi } from 'vitest'
import type { Page } from '../../../host/api.ts'
import { createManualClock } from '../test-clock.ts'
import { isRunning } from '../test-process.ts'
import { createOwnedChildren } from './owned-children.ts'
import { type ProgramRun, runProgram } from './run-program.ts'

const children = createOwnedChildren()

function run(script: string, rest: Partial<ProgramRun> = {}) {
  return runProgram(
    { registerOwnedChild: children.register },
    { program: '/bin/sh', args: ['-c', script], cwd: '/', owner: null, kind: 'command', ...rest },
  )
}

test('lines arrive whole, however they were cut, and secrets stay behind', async () => {
  vi.stubEnv('SHOP_TOKEN', 'leaked')
  const lines: string[] = []
  const script = String.raw`read said; printf 'gr\303'; sleep 0.05; printf '\274n\r\n\n%s%s' "$said" "$SHOP_TOKEN"; echo bad >&2; exit 3`
  const end = await run(script, { input: 'hello\n', onLine: (line) => lines.push(line) })
  vi.unstubAllEnvs()
  expect(lines).toEqual(['grün', '', 'hello'])
  expect(end).toMatchObject({ exitCode: 3, stderrTail: 'bad\n', stopped: null })
})

test('a line beyond its limit is told at once, and output waits for whoever reads it', async () => {
  const lines: string[] = []
  const exceeded = vi.fn()
  const end = await run('echo one; echo two; head -c 300000 /dev/zero; echo; echo after', {
    lineLimit: { characters: 200_000, exceeded },
    async onLine(line) {
      await new Promise(setImmediate)
      lines.push(line)
    },
  })
  expect(lines).toEqual(['one', 'two'])
  expect(exceeded).toHaveBeenCalledOnce()
  expect(end).toMatchObject({ exitCode: 0 })
})

test('a program has ended, whatever it left running', async () => {
  const lines: string[] = []
  const end = await run('sleep 600 & echo $!; printf done', { onLine: (line) => lines.push(line) })
  process.kill(Number(lines[0]))
  expect([end.exitCode, lines[1]]).toEqual([0, 'done'])
})

test('a program that is not there is told apart from one that fails', async () => {
  const end = await run('', { program: 'no-such-program-here' })
  expect(end).toMatchObject({ exitCode: null, stopped: null, startError: { code: 'ENOENT' } })
})

/** Starts a program that ignores the terminate signal, with a helper of its own, and ends both. */
async function endFamily(how: Partial<ProgramRun>, end: () => void = () => {}) {
  let helper = 0
  const ended = await run('trap "" TERM; sleep 600 & echo $!; wait', {
    graceMs: 50,
    ...how,
    onLine(line) {
      helper = Number(line)
      end()
    },
  })
  expect(helper).toBeGreaterThan(0)
  await expect.poll(() => isRunning(helper)).toBe(false)
  return ended
}

test('a relative that closed its output ends too', async () => {
  const cancel = new AbortController()
  let relative = 0
  await run('(trap "" TERM; exec sleep 600) >&- 2>&- & echo $!; sleep 600', {
    signal: cancel.signal,
    onLine(line) {
      relative = Number(line)
      cancel.abort()
    },
  })
  expect(relative).toBeGreaterThan(0)
  await expect.poll(() => isRunning(relative)).toBe(false)
})

test('cancelled, silent for too long or without its page, the whole family ends', async () => {
  const cancel = new AbortController()
  const page = {} as Page
  expect(await endFamily({ signal: cancel.signal }, () => cancel.abort())).toMatchObject({
    stopped: 'cancelled',
    signal: 'SIGKILL',
  })
  const clock = createManualClock()
  const isSilent = endFamily({ idleMs: 60_000, clock }, () => void clock.advance(61_000))
  expect(await isSilent).toMatchObject({ stopped: 'idle' })
  expect(await endFamily({ owner: page }, () => children.endOwnedBy(page))).toMatchObject({
    signal: 'SIGKILL',
  })
  expect(children.count()).toBe(0)
})

test('a limit counts no sleep, and still ends a program that takes too long awake', async () => {
  const clock = createManualClock()
  const isDone = vi.fn()
  const running = run('exec sleep 600', { totalMs: 30_000, graceMs: 0, clock }).finally(isDone)
  await clock.advance(20_000)
  clock.sleep(3_600_000)
  await clock.advance(29_000)
  expect(isDone).not.toHaveBeenCalled()
  await clock.advance(31_000)
  expect(await running).toMatchObject({ stopped: 'too-long' })
})
