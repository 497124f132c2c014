import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import type { App } from '../application/app.ts'
import type { Clock } from '../application/clock.ts'
import { readText } from '../application/storage/files.ts'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { isRunning } from '../application/test-process.ts'
import { type AllowlistEntry, createAllowlist, obstacleTo } from './allowlist.ts'
import { createCommandRunner } from './command-runner.ts'

let folder: string
let rows: Partial<CommandLogRow>[]

beforeEach(() => {
  folder = temporaryFolder({ 'agents/registry.json': '{}' })
  rows = []
})

const app: Pick<App, 'appendCommandLog' | 'registerOwnedChild'> = {
  appendCommandLog: (row) => rows.push(row),
  registerOwnedChild: () => null,
}

/** Runs a script, as the entries for the Core's own scripts do. */
function prepareScript(script: string, rest: Partial<AllowlistEntry> = {}, clock?: Clock) {
  const entry = { id: 'entry', label: 'Entry', cwd: folder, command: 'node', args: ['-e', script] }
  const run = createCommandRunner(app, {
    allowlist: [{ ...entry, ...rest }],
    coreRoot: folder,
    runFolder: join(folder, 'runs'),
    assertAllowedCommandCwd: (path) => path,
    clock,
  })
  return () => run('entry')
}

const runScript = (...script: Parameters<typeof prepareScript>) => prepareScript(...script)()

test('masks a secret in the run log and in the preview, even where the preview ends', async () => {
  const secret = 'abcdefghijklmnopqrstuvwxyz'
  const result = await runScript(
    `console.log('x'.repeat(3980) + ' sk-${secret}'); console.error('SHOP_TOKEN=${secret}')`,
  )
  expect(result).toMatchObject({ label: 'Entry', ok: true, exitStatus: 0 })
  expect(result.preview).toHaveLength(4000)
  const log = readFileSync(result.outputPath, 'utf8')
  expect(log).toContain('SHOP_TOKEN=[redacted]')
  expect(log + result.preview).not.toContain('abc')
  expect(rows.map(({ event, runId }) => [event, runId])).toEqual([
    ['command.started', result.runId],
    ['command.completed', result.runId],
  ])
})

test.each([
  ['console.error("broken"); process.exit(3)', {}, 3, 'broken\n'],
  ['', { command: 'no-such-program-here' }, 0, ''],
  ['process.stdout.write("y".repeat(3 * 1024 * 1024)); setInterval(() => {}, 1000)', {}, 0, 'yyyy'],
])('a failing command is an answer: %s', async (script, entry, exitStatus, preview) => {
  const result = await runScript(script, entry)
  expect(result).toMatchObject({ ok: false, exitStatus })
  expect(result.preview.slice(0, preview.length || 1)).toBe(preview)
  expect(rows.at(-1)).toMatchObject({ event: 'command.failed', exitStatus })
})

test('a script that the Core lacks is missed in words, and the attempt recorded', async () => {
  const result = await runScript('', { needs: 'scripts/doctor.js' })
  expect(result).toMatchObject({
    ok: false,
    preview: 'There is no scripts/doctor.js in this Core.',
  })
  expect(rows.at(-1)).toMatchObject({ event: 'command.failed', exitStatus: 127 })
})

test('a command that could do nothing says so before it is run', () => {
  const startup = { CORE_ROOT: folder, APP_ROOT: folder }
  const barred = () =>
    createAllowlist(startup)
      .filter((entry) => entry.platform === undefined && obstacleTo(entry))
      .map(({ id }) => id)
  expect(barred()).toEqual(['branchStatus', 'kelvoEvals', 'skillsDoctor'])
  writeFiles(folder, { 'package.json': '{}', 'scripts/orrelin-os.js': '' })
  expect(barred()).toEqual(['branchStatus'])
})

test('the app is tested from within by single files, which are there', () => {
  const root = join(import.meta.dirname, '..', '..', '..')
  const tests = createAllowlist({ CORE_ROOT: folder, APP_ROOT: root })
    .filter(({ id }) => ['npmTest', 'hostVerify'].includes(id))
    .map(({ args }) => existsSync(join(root, args.at(-1)!)) && args.at(-1))
  expect(tests).toEqual(Array(2).fill(expect.stringMatching(/\.test\.ts$/)))
})

test('a command that hangs is stopped with the programs it started', async () => {
  const script = 'trap "" TERM; sleep 600 & echo $! > child; wait'
  const clock = createManualClock()
  const running = runScript('', { command: '/bin/sh', args: ['-c', script] }, clock)
  const child = () => Number(readText(join(folder, 'child')))
  await expect.poll(child).toBeGreaterThan(0)
  await clock.advance(120_000)
  expect(await running).toMatchObject({ ok: false, exitStatus: 0 })
  const childId = child()
  onTestFinished(() => {
    if (isRunning(childId)) process.kill(childId, 'SIGKILL')
  })
  await expect.poll(() => isRunning(childId)).toBe(false)
})

test('a polled command leaves a record only when its outcome changes', async () => {
  const flag = join(folder, 'flag')
  const script = `console.log(process.env.LC_ALL, Date.now()); process.exit(require('fs').existsSync('${flag}') ? 1 : 0)`
  const run = prepareScript(script, { isPolled: true })
  const first = await run()
  const second = await run()
  expect(second).toEqual({ ...first, preview: expect.stringMatching(/^C \d+\n$/) })
  expect(second.preview).not.toBe(first.preview)
  writeFileSync(flag, '')
  const failed = await run()
  expect(await run()).toMatchObject({ ok: false, runId: failed.runId })
  expect(rows.map(({ event, runId }) => [event, runId])).toEqual([
    ['command.started', first.runId],
    ['command.completed', first.runId],
    ['command.started', failed.runId],
    ['command.failed', failed.runId],
  ])
  expect(readdirSync(join(folder, 'runs'))).toHaveLength(2)
})

test('runs nothing but the entries of the table, in allowed folders', async () => {
  const run = createCommandRunner(app, {
    allowlist: createAllowlist({ CORE_ROOT: folder, APP_ROOT: folder }),
    coreRoot: folder,
    runFolder: join(folder, 'runs'),
    assertAllowedCommandCwd() {
      throw new Error('Path is outside approved roots')
    },
  })
  for (const id of ['rm', '', 'constructor', '__proto__', 'branchStatus; rm']) {
    await expect(run(id)).rejects.toThrow('Command is not allowlisted')
  }
  await expect(run('healthUptime')).rejects.toThrow('Path is outside approved roots')
  expect(rows).toEqual([])
  expect(existsSync(join(folder, 'runs'))).toBe(false)
})
