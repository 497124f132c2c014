import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { googleSetupCommand } from '../google/setup-command.ts'
import { createActionQueue } from './action-queue.ts'
import { createAutoSync } from './auto-sync.ts'

it('runs four actions at a time, and those of one thread in their order', async () => {
  const queue = createActionQueue()
  const running: string[] = []
  const ends: Record<string, () => void> = {}
  const start = (name: string, threadId: string) =>
    queue(threadId, async () => {
      running.push(name)
      await new Promise<void>((resolve) => {
        ends[name] = resolve
      })
    })
  const star = start('star', 'a')
  void start('unstar', 'a')
  for (const threadId of ['b', 'c', 'd', 'e']) void start(threadId, threadId)
  expect(running).toEqual(['star', 'b', 'c', 'd'])
  ends.star?.()
  await star
  await expect.poll(() => running).toEqual(['star', 'b', 'c', 'd', 'unstar'])
  ends.b?.()
  await expect.poll(() => running.at(-1)).toBe('e')
})

it('syncs every five minutes, sooner when something was left to do, until it is stopped', async () => {
  const clock = createManualClock()
  const sync = vi.fn(async () => {})
  const autoSync = createAutoSync(sync, clock)
  autoSync.start()
  autoSync.start()
  await clock.advance(299_000)
  expect(sync).not.toHaveBeenCalled()
  await clock.advance(601_000)
  expect(sync).toHaveBeenCalledTimes(3)
  autoSync.goOn()
  await clock.advance(299_000)
  expect(sync).toHaveBeenCalledTimes(4)
  autoSync.stop()
  autoSync.goOn()
  await clock.advance(600_000)
  expect(sync).toHaveBeenCalledTimes(4)
})

it.skipIf(process.platform === 'win32')('shows a setup command that runs as it stands', () => {
  const appRoot = join(temporaryFolder(), "Dana's apps $HOME")
  mkdirSync(join(appRoot, 'scripts'), { recursive: true })
  const script = 'console.log(process.cwd(), process.env.ORRELIN_MAIL_DIR)'
  writeFileSync(join(appRoot, 'scripts', 'mail-setup-oauth.cjs'), script)
  const command = googleSetupCommand(appRoot, { ORRELIN_MAIL_DIR: '/my mail', PATH: '/x' })
  expect(command).not.toContain('PATH')
  expect(execFileSync('sh', ['-c', command], { encoding: 'utf8' })).toBe(`${appRoot} /my mail\n`)
})
