import { homedir } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { cacheFor } from '../application/cache-for.ts'
import { captureProgram } from '../application/programs/capture-program.ts'
import { createOwnedChildren } from '../application/programs/owned-children.ts'
import { defaultShell } from '../application/programs/processes.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'

/** Stands before and behind the answer, since start-up files greet and some shells say good-bye. */
const MARK = '--orrelin-os-path--'
/** Asks for the search path in words that bash, zsh, fish and csh share. */
const QUESTION = `echo ${MARK}; printenv PATH; echo ${MARK}`
const ANSWER = new RegExp(`${MARK}\\n(.*)\\n${MARK}`)

/**
 * Puts the question to the shell, also on its standard input, for another shell that the start-up files
 * put in its place. By a pipe: fish reads nothing from the sockets that Node offers.
 */
const ASK = 'echo "$0" | "$@" -c "$0"'

const LIMIT_MS = 30_000
/** How long start-up files may hold up an answer. That of slower ones counts once it has come. */
const FRESH_PATIENCE_MS = 8000
const KNOWN_PATIENCE_MS = 3000
/** How long an answer is kept: start-up files for a terminal may start programs that stay. */
const TERMINAL_KEPT_MS = 30_000
const OUTPUT_BYTES = 1_000_000

const shells = createOwnedChildren()
process.once('exit', shells.killAllNow)

export interface ShellPath {
  /** The search path as the shell told it last. It is there soon, or empty. */
  known(): Promise<string[]>
  /** The search path, asked for anew: an install may have changed the start-up files. */
  fresh(): Promise<string[]>
}

/** The search path of the operator's shell, started with these options. Empty when it doesn't tell. */
export function createShellPath(
  options: readonly string[],
  {
    shell = defaultShell,
    env = process.env,
    limitMs = LIMIT_MS,
    patienceMs = FRESH_PATIENCE_MS,
    keptMs = 0,
  } = {},
): ShellPath {
  let latest: string[] | undefined
  const askAnew = cacheFor(keptMs, async () => {
    latest = await ask()
  })
  const toldWithin = async (milliseconds: number) => {
    await Promise.race([askAnew(), wait(milliseconds, undefined, { ref: false })])
    latest ??= []
    return latest
  }
  return {
    fresh: () => toldWithin(patienceMs),
    known: async () => latest ?? toldWithin(KNOWN_PATIENCE_MS),
  }

  async function ask(): Promise<string[]> {
    if (process.platform === 'win32') return []
    const { stdout } = await captureProgram(
      { registerOwnedChild: shells.register },
      {
        program: '/bin/sh',
        args: ['-c', ASK, QUESTION, shell(), ...options],
        // Start-up files may heed the folder that they start in, such as the version of Node it asks for.
        cwd: homedir(),
        env: {
          ...scrubEnvSecrets(env),
          // Start-up files that lead into tmux leave a shell alone that is in it already, and many
          // stop early where there is no real terminal.
          TMUX: env.TMUX || 'none,0,0',
          TERM: 'screen-256color',
        },
        owner: null,
        kind: 'command',
        reason: 'shell-path',
        totalMs: limitMs,
        graceMs: 0,
        outputBytes: OUTPUT_BYTES,
      },
    )
    const [, path = ''] = ANSWER.exec(stdout) ?? []
    return path.split(':').filter(Boolean)
  }
}

export const loginPath = createShellPath(['-l'])
/**
 * The search path that terminals have. Many start-up files stop early for a shell that nobody types
 * into, before the lines that the managers of Node add. Job control would stop an app that was started
 * in the background of a terminal, were the shell in its session; `captureProgram` gives it one of its
 * own.
 */
export const terminalPath = createShellPath(['-i', '-l'], { keptMs: TERMINAL_KEPT_MS })
