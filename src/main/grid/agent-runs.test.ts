/*
 * Checks how running agents are matched to the app's terminals and remembered once they are gone.
 * Real shells with a child process stand for terminals and agents, since the code looks at actual
 * process ids, parents and start times. Session records are written by hand into a temporary home.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { spawn as spawnTerminal } from 'node-pty'
import { expect, onTestFinished, test } from 'vitest'
import { readProcessStatus } from '../application/programs/process-status.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createAgentRuns } from './agent-runs.ts'

/** A shell and a program that it started: their process ids. */
async function startShell(): Promise<{ shell: ChildProcess; pid: number }> {
  // The shell prints the id of its child and then waits. Being detached, it leads a process group
  // of its own, so the negative id in the clean-up reaches the child as well.
  const shell = spawn('sh', ['-c', 'sleep 600 & echo $!; wait'], { detached: true })
  onTestFinished(() => void process.kill(-shell.pid!, 'SIGKILL'))
  const [output] = await once(shell.stdout, 'data')
  return { shell, pid: Number(output) }
}

test('an agent belongs to the terminal that it runs in, and is remembered after its end', async () => {
  const home = temporaryFolder()
  const file = join(home, 'data', 'agents.json')
  const record = (pid: number) => `.claude/sessions/${pid}.json`
  const tell = (pid: number, sessionId: string, more = {}) => {
    // The real start time makes the record count as this very process; `more` can override it.
    const procStart = readProcessStatus(pid)?.startedAt
    const content = JSON.stringify({ pid, sessionId, procStart, entrypoint: 'cli', ...more })
    writeFiles(home, { [record(pid)]: content })
  }
  const [typed, outside, chat, plain] = await Promise.all(Array.from({ length: 4 }, startShell))
  // `outside` is left out, so going up through its parents finds no terminal.
  const terminals = new Map([
    [typed!.shell.pid!, 'typed'],
    [chat!.shell.pid!, 'chat'],
    [plain!.shell.pid!, 'plain'],
  ])
  tell(typed!.pid, 'one')
  tell(outside!.pid, 'two')
  tell(chat!.pid, 'three', { entrypoint: 'sdk-cli' })
  // The agent with this process id was killed long ago.
  tell(plain!.pid, 'four', { procStart: '1' })
  const look = createAgentRuns(file, home)
  const here = { sessionId: 'one', pid: typed!.pid, terminal: 'typed' }
  const elsewhere = { sessionId: 'two', pid: outside!.pid, terminal: null, endedAt: null }
  // The chat is a single question and the fourth record has a wrong start time, so neither is a
  // run.
  expect(look(terminals)).toEqual({ runs: [{ ...here, endedAt: null }, elsewhere], untold: [] })

  // Its terminal is gone first, then the agent with its record.
  expect(look(new Map()).runs).toContainEqual({ ...here, endedAt: null })
  rmSync(join(home, record(typed!.pid)))
  expect(look(new Map(), 5)).toEqual({ runs: [{ ...here, endedAt: 5 }, elsewhere], untold: [] })
  // The end stays at 5, when the agent was first missed, however often it is looked for later.
  expect(look(new Map(), 9).runs).toContainEqual({ ...here, endedAt: 5 })

  // The file keeps only session and terminal. The end is therefore set anew on loading, and no
  // exact time can be expected.
  const afterRestart = createAgentRuns(file, home)
  expect(afterRestart(new Map()).runs).toMatchObject([
    { sessionId: 'one', terminal: 'typed', endedAt: expect.any(Number) },
    elsewhere,
  ])
  rmSync(join(home, record(outside!.pid)))
  const [, left] = createAgentRuns(file, home)(new Map()).runs
  expect(left).toMatchObject({ sessionId: 'two', terminal: null, endedAt: expect.any(Number) })
  // Somebody takes the session up again outside the app.
  tell(chat!.pid, 'one')
  // The session now has another process, so its terminal is looked up again rather than kept.
  expect(afterRestart(new Map()).runs).toContainEqual({
    ...{ sessionId: 'one', pid: chat!.pid, terminal: null },
    endedAt: null,
  })
})

test('an agent that tells nothing of itself is at least seen', async () => {
  const start = (title: string) => {
    const script = `process.title = '${title}'; setInterval(() => {}, 1000)`
    const terminal = spawnTerminal(process.execPath, ['-e', script], {})
    onTestFinished(() => terminal.kill('SIGKILL'))
    return [terminal.pid, title] as const
  }
  const terminals = new Map([start('claude'), start('codex')])
  const home = temporaryFolder()
  const look = createAgentRuns(join(home, 'agents.json'), home)
  // The title is set only once Node runs the script, so the first looks may come too early.
  // `codex` isn't the name looked for.
  await expect.poll(() => look(terminals)).toEqual({ runs: [], untold: ['claude'] })
})
