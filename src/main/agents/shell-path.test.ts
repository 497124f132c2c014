import { execFileSync } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeProgram } from '../application/test-folder.ts'
import { createShellPath } from './shell-path.ts'

/** A shell that obeys `-c` after these start-up files. */
function shellWith(startUp: string): string {
  const body = 'while [ "$1" != -c ]; do shift; done; eval "$2"; echo Bye'
  return writeProgram(join(temporaryFolder(), 'shell'), `#!/bin/sh\n${startUp}\n${body}\n`)
}

/** As long as a busy machine may take. */
const PATIENCE_MS = 60_000

const NODE = 'PATH="/opt/node/bin:$PATH"'

test.each([
  ['greet', `printf "Welcome to /here"; ${NODE}`, true],
  ['ask the operator', `read name; ${NODE}`, true],
  ['lead into tmux', `${NODE}; [ -n "$TMUX" ] || exec false`, true],
  ['lead into tmux by the terminal', `${NODE}; case $TERM in screen*);; *) exec false; esac`, true],
  ['stop early for a poor terminal', `case $TERM in ''|dumb) exec false; esac; ${NODE}`, true],
  ['trust the folder that they start in', `[ "$PWD" -ef "$HOME" ] || exec false; ${NODE}`, true],
  ['start another shell', `${NODE}; export PATH; exec sh`, true],
  ['never end', `${NODE}; sleep 600`, false],
])('start-up files that %s', async (_case, startUp, isTold) => {
  const shell = shellWith(startUp)
  const env = { PATH: '/usr/bin:/bin', HOME: homedir() }
  const path = createShellPath(['-i'], {
    shell: () => shell,
    env,
    limitMs: isTold ? PATIENCE_MS : 100,
    patienceMs: PATIENCE_MS,
  })
  expect(await path.fresh()).toEqual(isTold ? ['/opt/node/bin', '/usr/bin', '/bin'] : [])
})

test('a slow shell counts once it has told', async () => {
  const shell = shellWith(`sleep 0.5; ${NODE}`)
  const path = createShellPath(['-i'], { shell: () => shell, patienceMs: 10 })
  expect(await path.fresh()).toEqual([])
  await expect.poll(path.known).toContain('/opt/node/bin')
})

test('a shell with job control can stop no app that runs in the background', async () => {
  const session = (pid: string) => `ps -o sid= -p ${pid} | tr -d " "`
  const shell = shellWith(`PATH="$PATH:/$(${session('$$')})"`)
  const [own] = execFileSync('sh', ['-c', session(`${process.pid}`)], { encoding: 'utf8' }).split(
    '\n',
  )
  const folders = await createShellPath(['-i'], {
    shell: () => shell,
    limitMs: PATIENCE_MS,
    patienceMs: PATIENCE_MS,
  }).fresh()
  expect(folders.at(-1)).toMatch(/^\/\d+$/)
  expect(folders.at(-1)).not.toBe(`/${own}`)
})
