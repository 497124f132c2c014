import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { execFile } from './processes.ts'

test.skipIf(process.platform === 'win32')('a flood of programs runs few at a time', async () => {
  const log = join(temporaryFolder(), 'log')
  const script = 'printf + >> "$0"; sleep 0.05; printf - >> "$0"'
  const calls = Array.from({ length: 80 }, (_, index) =>
    execFile('sh', ['-c', index % 8 === 0 ? '\0' : script, log]),
  )
  expect((await Promise.all(calls)).filter(({ ok }) => ok)).toHaveLength(70)
  let running = 0
  const counts = [...readFileSync(log, 'utf8')].map((sign) => {
    running += sign === '+' ? 1 : -1
    return running
  })
  expect(Math.max(...counts)).toBeLessThan(20)
})

test('an end beside a program that could not start takes nobody along', async () => {
  const contents = `import { execFile } from './processes.ts'
    execFile('/no/such/program', [], { killSignal: 'SIGKILL' })
    process.exit()`
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: import.meta.dirname },
    bundle: true,
    platform: 'node',
    write: false,
  })
  // The app gets a process group of its own: a `kill` without a process id would end that.
  const app = spawn(process.execPath, ['--eval', outputFiles[0]!.text], { detached: true })
  expect(await once(app, 'exit')).toEqual([0, null])
})
