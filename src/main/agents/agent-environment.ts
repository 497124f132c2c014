import { dirname } from 'node:path'
import { withSearchPath } from '../application/programs/processes.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'
import { loginPath, terminalPath } from './shell-path.ts'

/**
 * Variables that would send a coding agent to a metered cloud provider, whichever shell the app was
 * started from. Without them it runs on the operator's own sign-in.
 */
const PROVIDER_SWITCHES =
  /^(?:CLAUDE_CODE_USE_|ANTHROPIC_(?:BEDROCK|VERTEX|BASE_URL|MODEL|SMALL_FAST_MODEL|DEFAULT_)|AWS_(?:PROFILE|REGION|DEFAULT_REGION|ACCESS|SECRET|SESSION)|GOOGLE_(?:APPLICATION_CREDENTIALS|CLOUD_PROJECT)|CLOUD_ML_REGION|VERTEX)/i

/** The environment of every coding agent that works for the app. */
export function scrubChatEnv<Value>(env: Record<string, Value>): Record<string, Value> {
  return Object.fromEntries(
    Object.entries(scrubEnvSecrets(env)).filter(([name]) => !PROVIDER_SWITCHES.test(name)),
  )
}

/**
 * The search path of the operator's terminal: most agents begin with `env node`, and an app started from
 * the desktop may not find that.
 */
export async function operatorsPath(): Promise<string[]> {
  const [terminal, login] = await Promise.all([terminalPath.known(), loginPath.known()])
  return terminal.length > 0 ? terminal : login
}

/** The search path with which a program finds what it needs: its own folder comes first. */
export async function withProgramPath(
  program: string,
  env: NodeJS.ProcessEnv,
  shellPath = operatorsPath,
): Promise<NodeJS.ProcessEnv> {
  return withSearchPath(env, [dirname(program), ...(await shellPath())])
}
