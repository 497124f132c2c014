import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { hostProbes } from './host-probes.ts'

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

test.runIf(process.platform === 'linux')('Linux answers in the same form as macOS', () => {
  const run = ([program, ...args]: [string, ...string[]]) => execFileSync(program, args).toString()
  const { swap, cpuHogs, memoryHogs } = hostProbes('linux')
  expect(run(swap)).toMatch(/^total = [\d.]+M {2}used = [\d.]+M {2}free = [\d.]+M\n$/)
  const rows = run(cpuHogs).trim().split('\n').slice(1)
  expect(rows.filter((row) => row.endsWith(' ps'))).toEqual([])
  const shares = rows.map((line) => Number(line.trim().split(/\s+/)[1]))
  expect(shares.length).toBeGreaterThan(1)
  expect(shares).toEqual(shares.toSorted((a, b) => b - a))
  expect(run(memoryHogs)).toMatch(/^(?:\s*\d+\s+\d+\s+[\d.]+\s+\S.*\n){2,8}$/)
})
