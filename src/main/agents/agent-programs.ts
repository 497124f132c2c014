import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'
import {
  TERMINAL_EXEC_PRESETS,
  type TerminalExecPreset,
} from '../../shared/terminals/agent-presets.ts'
import { shellQuote } from '../../shared/terminals/typed-text.ts'
import { execFile, isProgram } from '../application/programs/processes.ts'
import { loginPath, type ShellPath, terminalPath } from './shell-path.ts'

const SEARCH_LIMIT_MS = 8000

interface Surroundings {
  platform: NodeJS.Platform
  home: string
  environment: NodeJS.ProcessEnv
  exists: (path: string) => boolean
  run: typeof execFile
  login: ShellPath
  terminal: ShellPath
}

/**
 * Finds the operator's own coding-agent programs. An app started from the desktop doesn't have the
 * search path of the operator's terminal: usual places come first, the slowest shell last.
 */
export function createAgentProgramFinder({
  platform = process.platform,
  home = homedir(),
  environment = process.env,
  exists = existsSync,
  run = execFile,
  login = loginPath,
  terminal = terminalPath,
}: Partial<Surroundings> = {}) {
  const found = new Map<TerminalExecPreset, string>()

  return async (agent: TerminalExecPreset, hasShellsAsked = true): Promise<string | null> => {
    const { pins, program } = TERMINAL_EXEC_PRESETS[agent]
    const pin = pins.map((name) => environment[name]).find(Boolean)
    if (pin) return exists(pin) ? pin : null
    const known = [found.get(agent) ?? '', ...binCandidates(agent, platform, home, environment)]
    const path =
      known.find((place) => place && exists(place)) ?? (await search(program, hasShellsAsked))
    if (path) found.set(agent, path)
    return path ?? null
  }

  async function search(program: string, hasShellsAsked: boolean): Promise<string | undefined> {
    if (platform === 'win32') {
      const limits = { timeout: SEARCH_LIMIT_MS, killSignal: 'SIGKILL' as const }
      const { ok, stdout } = await run('where.exe', [program], limits)
      const lines = ok ? stdout.split(/\r?\n/).map((line) => line.trim()) : []
      const path = lines.find(isStartable)
      return path && exists(path) ? path : undefined
    }
    const foldersOf = (shell: ShellPath) => (hasShellsAsked ? shell.fresh() : shell.known())
    return (
      findIn(await foldersOf(login), program) ??
      findIn((environment.PATH ?? '').split(':'), program) ??
      findIn(await foldersOf(terminal), program)
    )
  }
}

function findIn(folders: readonly string[], program: string): string | undefined {
  return folders
    .filter(posix.isAbsolute)
    .map((folder) => posix.join(folder, program))
    .find(isProgram)
}

/** Programs are started without a shell, which on Windows leaves out script shims. */
function isStartable(path: string): boolean {
  return path.toLowerCase().endsWith('.exe')
}

function binCandidates(
  agent: TerminalExecPreset,
  platform: NodeJS.Platform,
  home: string,
  environment: NodeJS.ProcessEnv,
): string[] {
  const { program, folders, install } = TERMINAL_EXEC_PRESETS[agent]
  if (platform === 'win32') {
    const file = `${program}.exe`
    const own = folders.map((folder) => win32.join(home, folder, file))
    if (!install) return own
    const local = environment.LOCALAPPDATA || win32.join(home, 'AppData', 'Local')
    return [
      win32.join(home, '.local/bin', file),
      ...own,
      win32.join(local, 'Programs', program, file),
    ]
  }
  return [
    ...folders.map((folder) => posix.join(home, folder, program)),
    `/opt/homebrew/bin/${program}`,
    `/usr/local/bin/${program}`,
    posix.join(home, '.local/bin', program),
    ...(install ? [posix.join(home, '.npm-global/bin', program)] : []),
  ]
}

export const resolveAgentBin = createAgentProgramFinder()
export const resolveClaudeBin = () => resolveAgentBin('claude')

/**
 * As `resolveAgentBin`, for frequent callers: searches where the shells said last. Asking them anew
 * starts whatever their start-up files start.
 */
export const resolveKnownAgentBin = (agent: TerminalExecPreset) => resolveAgentBin(agent, false)

/**
 * How the operator's own shell starts the program that the rest of the app uses: by its name where
 * the shell finds the same one. Else its own folder joins the shell's search path, and that of Node
 * where it is missing.
 */
export async function shellCommandFor(
  agent: TerminalExecPreset,
  find = resolveAgentBin,
  terminal = terminalPath,
): Promise<string | null> {
  const path = await find(agent)
  if (!path) return null
  const { program } = TERMINAL_EXEC_PRESETS[agent]
  if (process.platform === 'win32') return program
  const folders = await terminal.known()
  if (findIn(folders, program) === path) return program
  const node = findIn(folders, 'node') ? null : findIn((process.env.PATH ?? '').split(':'), 'node')
  const added = [path, ...(node ? [node] : [])].map(posix.dirname)
  return `env PATH="$PATH":${shellQuote([...new Set(added)].join(':'))} ${shellQuote(path)}`
}
