import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createManualClock } from '../test-clock.ts'
import { temporaryFolder } from '../test-folder.ts'
import { isRunning } from '../test-process.ts'
import { createChildRecords } from './child-records.ts'
import { createOwnedChildren } from './owned-children.ts'

/** Ignores what asks it to end, as coding agents do. */
async function startStubborn() {
  const script = 'trap "" HUP TERM; echo ready; while :; do sleep 0.1; done'
  const child = spawn('sh', ['-c', script], { detached: true })
  onTestFinished(() => void child.kill('SIGKILL'))
  await once(child.stdout, 'data')
  return child
}

test.runIf(process.platform === 'linux')(
  'the next start ends what a killed app left running, and nothing else',
  async () => {
    const folder = temporaryFolder()
    const clock = createManualClock()
    const [survivor, stranger] = await Promise.all([startStubborn(), startStubborn()])
    const children = createOwnedChildren(clock, createChildRecords(folder))
    children.register('pty', survivor)
    children.register('pty', stranger)
    const ended = spawn('sleep', ['60'])
    children.register('command', ended)
    ended.kill()
    await expect.poll(() => readdirSync(folder).length).toBe(2)
    // The recorded process has ended, and its process id was given to another one.
    const record = readdirSync(folder).find((name) => name.includes(`.${stranger.pid}.`))!
    renameSync(join(folder, record), join(folder, record.replace(/\d+$/, '1')))

    createChildRecords(folder, clock).endSurvivors()
    await clock.advance(2000)
    await expect.poll(() => isRunning(survivor.pid!)).toBe(false)
    expect(isRunning(stranger.pid!)).toBe(true)
    expect(readdirSync(folder)).toEqual([])
  },
)
