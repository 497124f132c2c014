import type { ClaudeAuthStatus, ReadinessResult } from '../../shared/agents/claude-auth.ts'
import { errorMessage, isRecord, text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { captureProgram } from '../application/programs/capture-program.ts'
import type { ProgramEnd } from '../application/programs/run-program.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'
import { withProgramPath } from './agent-environment.ts'

type Ground = Pick<App, 'registerOwnedChild'>

const OUTPUT_BYTES = 1_000_000

/**
 * The operator's own sign-in counts, never a key that happens to be in the app's environment. The
 * program traps the terminate signal, so a probe that takes too long is killed, with all it started.
 */
async function ask(app: Ground, program: string, args: string[], totalMs: number) {
  return captureProgram(app, {
    program,
    args,
    cwd: process.cwd(),
    env: await withProgramPath(program, scrubEnvSecrets(process.env)),
    owner: null,
    kind: 'command',
    reason: 'claude-probe',
    totalMs,
    graceMs: 0,
    outputBytes: OUTPUT_BYTES,
  })
}

/** Empty when the program doesn't tell. */
export async function programVersion(app: Ground, program: string): Promise<string> {
  const { ok, stdout } = await ask(app, program, ['--version'], 8000)
  return ok ? stdout.trim() : ''
}

const isNotFound = ({ startError }: ProgramEnd) => startError?.code === 'ENOENT'

type FindProgram = () => Promise<string | null>

export async function checkReadiness(
  app: Ground,
  findClaude: FindProgram,
): Promise<ReadinessResult> {
  try {
    const path = await findClaude()
    if (!path) return { ok: true, claudeOnPath: false }
    const version = await ask(app, path, ['--version'], 5000)
    if (isNotFound(version)) return { ok: true, claudeOnPath: false }
    if (!version.ok) return { ok: true, claudeOnPath: true }
    return { ok: true, claudeOnPath: true, claudeVersion: version.stdout.trim().slice(0, 120) }
  } catch {
    return { ok: false, claudeOnPath: false }
  }
}

export async function claudeAuthStatus(
  app: Ground,
  findClaude: FindProgram,
): Promise<ClaudeAuthStatus> {
  try {
    const path = await findClaude()
    if (!path) return { ok: true, installed: false, authenticated: false }
    const version = await programVersion(app, path)
    const program = { ...(version && { version }), path }
    const answer = await ask(app, path, ['auth', 'status', '--json'], 12_000)
    if (isNotFound(answer)) return { ok: true, installed: false, authenticated: false, ...program }
    return { ok: true, installed: true, ...program, ...signIn(answer.stdout) }
  } catch (error) {
    return { ok: false, installed: false, authenticated: false, error: errorMessage(error) }
  }
}

/** A signed-out program exits with an error and answers all the same: only its output counts. */
function signIn(output: string): Omit<ClaudeAuthStatus, 'ok' | 'installed'> {
  let status: unknown
  try {
    status = JSON.parse(output)
  } catch {
    // An older program prints its help text.
  }
  if (!isRecord(status) || typeof status.loggedIn !== 'boolean') {
    return { authenticated: false, statusUnavailable: true }
  }
  const { loggedIn, ...account } = status
  const told = ['email', 'subscriptionType', 'apiProvider']
    .map((key) => [key, text(account[key])])
    .filter(([, value]) => value)
  return { authenticated: loggedIn, ...Object.fromEntries(told) }
}
