import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { type HostProbe, hostProbes } from './host-probes.ts'

type Share = [pid: number, percent: number]

test('tells sessions with their effort, however long their command lines are', () => {
  const brief = 'Paint the vase. '.repeat(900)
  const listing = [
    ` 11  900 claude --effort max -p ${brief}`,
    ` 12  900 /home/me/bin/claude -p ${brief} --effort=max`,
    ` 13  900 claude --effort maximal ${brief}`,
    ' 14  900 vim claude',
  ].join('\n')
  const folder = temporaryFolder({ listing })
  const [, , pipeline = ''] = hostProbes().claudeSessions
  const [, summarise] = pipeline.split(' | ')
  const output = execFileSync('/bin/sh', ['-c', `cat '${join(folder, 'listing')}' | ${summarise}`])
  expect(output.toString().trim().split('\n')).toEqual([
    '11 900 claude --effort max',
    '12 900 /home/me/bin/claude --effort max',
    '13 900 claude',
  ])
})

describe.runIf(process.platform === 'linux')('on Linux', () => {
  const { swap, cpuHogs, memoryHogs } = hostProbes('linux')
  const run = ([program, ...args]: HostProbe) => execFileSync(program, args).toString()

  test('answers in the same form as macOS', () => {
    expect(run(swap)).toMatch(/^total = [\d.]+M {2}used = [\d.]+M {2}free = [\d.]+M\n$/)
    expect(run(cpuHogs)).toMatch(/^PID %CPU RSS COMMAND\n(?:\d+ \d+\.\d \d+ \S.*\n){2,7}$/)
    expect(run(memoryHogs)).toMatch(/^(?:\d+ \d+ \d+\.\d \S.*\n){2,8}$/)
  })

  test('names what is busy now, not what was', async () => {
    const work = 'const end = Date.now() + 1000; while (Date.now() < end);'
    const idle = spawn(process.execPath, ['-e', `${work} console.log(); process.stdin.resume()`])
    const busy = spawn(process.execPath, ['-e', 'console.log(); while (true);'])
    onTestFinished(() => {
      idle.kill()
      busy.kill('SIGKILL')
    })
    await Promise.all([once(idle.stdout, 'data'), once(busy.stdout, 'data')])
    const rows = run(cpuHogs).trim().split('\n').slice(1)
    const shares = new Map(rows.map((row) => row.split(' ').slice(0, 2).map(Number) as Share))
    expect([...shares.values()]).toEqual([...shares.values()].toSorted((a, b) => b - a))
    expect(shares.values().next().value).toBeGreaterThan(10)
    expect(shares.get(idle.pid!) ?? 0).toBeLessThan(10)
  })
})
