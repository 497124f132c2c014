import { delimiter } from 'node:path'
import { execFile, type ProgramResult, withSearchPath } from '../application/processes.ts'
import { repositoryFilterOverrides } from './filters.ts'

interface GitOptions {
  /** Milliseconds. */
  timeout?: number
  /** Bytes of output; a run that prints more fails. */
  maxBuffer?: number
  environment?: NodeJS.ProcessEnv
}

export type GitResult = ProgramResult

const DEFAULT_TIMEOUT_MS = 8000

/** A repository can name programs for git to run. Looking at one must not start them. */
const NO_REPOSITORY_PROGRAMS = [
  ['-c', 'core.fsmonitor=false'],
  ['-c', 'core.hooksPath=/dev/null'],
  ['-c', 'log.showSignature=false'],
].flat()

const UNKNOWN_FILTERS = "The repository's filters can't be told, so its files were not compared."

/** Submodules bring settings of their own, so git must not look into them either. */
const SAFE_COMMAND_FLAGS: Record<string, string[]> = {
  status: ['--ignore-submodules=dirty'],
  diff: ['--ignore-submodules=dirty', '--no-ext-diff', '--no-textconv'],
  log: ['--no-ext-diff', '--no-textconv'],
  show: ['--no-ext-diff', '--no-textconv'],
}

/**
 * For runs that only look. They take no locks and run no program that the repository names. The
 * command (`status`, `log` …) comes first in `args`; paths are taken literally. Never fails:
 * callers judge `ok`.
 */
export async function readGit(
  folder: string,
  args: readonly [command: string, ...rest: string[]],
  options: GitOptions = {},
): Promise<GitResult> {
  const [command, ...rest] = args
  const environment = withSearchPath({
    ...environmentOutsideRepositories(),
    // A partial clone fetches what it lacks, over any command its settings name.
    GIT_ALLOW_PROTOCOL: 'none',
  })
  const look = (words: readonly string[]) => run(folder, words, options, environment)
  const readsContent = command === 'status' || command === 'diff'
  const filters = readsContent ? await repositoryFilterOverrides(look) : []
  if (!filters) return { ok: false, exitCode: 0, stdout: '', stderr: UNKNOWN_FILTERS }
  return look([
    '--no-optional-locks',
    ...NO_REPOSITORY_PROGRAMS,
    ...filters,
    command,
    ...(SAFE_COMMAND_FLAGS[command] ?? []),
    ...rest,
  ])
}

/** For runs the operator asked for: hooks and filters of the repository do run. */
export function changeGit(
  folder: string,
  args: readonly string[],
  options: GitOptions = {},
): Promise<GitResult> {
  return run(folder, args, options, environmentOutsideRepositories())
}

function run(
  folder: string,
  args: readonly string[],
  options: GitOptions,
  environment: NodeJS.ProcessEnv,
): Promise<GitResult> {
  return execFile('git', ['--literal-pathspecs', ...args], {
    cwd: folder,
    timeout: options.timeout ?? DEFAULT_TIMEOUT_MS,
    ...(options.maxBuffer && { maxBuffer: options.maxBuffer }),
    env: { ...environment, ...options.environment },
  })
}

/** Git passes over a repository in this folder, or above it, when asked from below. */
export function isGitCeiling(folder: string): boolean {
  return !!process.env.GIT_CEILING_DIRECTORIES?.split(delimiter).includes(folder)
}

/** Started from a git hook, this process would otherwise point every run at that repository. */
function environmentOutsideRepositories(): NodeJS.ProcessEnv {
  const {
    GIT_DIR: _directory,
    GIT_WORK_TREE: _workTree,
    GIT_INDEX_FILE: _index,
    GIT_PREFIX: _prefix,
    GIT_OBJECT_DIRECTORY: _objects,
    GIT_COMMON_DIR: _common,
    ...rest
  } = process.env
  return { ...rest, GIT_TERMINAL_PROMPT: '0' }
}
