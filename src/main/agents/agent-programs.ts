import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'
import type { ChatBackend as AgentProgram } from '../../shared/conversations/limits.ts'
import { keepFor } from '../application/keep-for.ts'
import { defaultShell, execFile } from '../application/processes.ts'

/** The first pin that is set decides alone, also when nothing is there. */
const PINS: Record<AgentProgram, readonly string[]> = {
  claude: ['ORRELIN_CLAUDE_BIN'],
  codex: ['ORRELIN_CODEX_BIN'],
  kimi: ['ORRELIN_KIMI_BIN', 'KIMI_BIN'],
}

const SEARCH_LIMIT_MS = 8000

interface Surroundings {
  platform: NodeJS.Platform
  home: string
  environment: NodeJS.ProcessEnv
  exists: (path: string) => boolean
  run: typeof execFile
}

/**
 * Finds the operator's own coding-agent programs. An app started from the desktop doesn't have the
 * search path of the operator's shell: usual places come first, the system is asked last.
 */
export function createAgentProgramFinder({
  platform = process.platform,
  home = homedir(),
  environment = process.env,
  exists = existsSync,
  run = execFile,
}: Partial<Surroundings> = {}) {
  const found = new Map<AgentProgram, string>()
  // A login shell may take a second, and whoever asks meanwhile shares its answer.
  const searches = {
    claude: keepFor(0, () => search('claude')),
    codex: keepFor(0, () => search('codex')),
    kimi: keepFor(0, () => search('kimi')),
  }

  return async (program: AgentProgram): Promise<string | null> => {
    const pin = PINS[program].map((name) => environment[name]).find(Boolean)
    if (pin) return exists(pin) ? pin : null
    const known = [found.get(program) ?? '', ...usualPlaces(program, platform, home, environment)]
    const path = known.find((place) => place && exists(place)) ?? (await searches[program]())
    if (path) found.set(program, path)
    return path
  }

  async function search(program: AgentProgram): Promise<string | null> {
    const limits = { timeout: SEARCH_LIMIT_MS, killSignal: 'SIGKILL' as const }
    const windows = platform === 'win32'
    const { ok, stdout } = windows
      ? await run('where.exe', [program], limits)
      : await run(defaultShell(), ['-lc', `command -v ${program}`], limits)
    if (!ok) return null
    const lines = stdout.split(/\r?\n/).map((line) => line.trim())
    // Start-up files of a login shell may print before the answer.
    const path = windows ? lines.find(isStartable) : lines.findLast(posix.isAbsolute)
    return path && exists(path) ? path : null
  }
}

/** Programs are started without a shell, which on Windows leaves out script shims. */
function isStartable(path: string): boolean {
  return path.toLowerCase().endsWith('.exe')
}

function usualPlaces(
  program: AgentProgram,
  platform: NodeJS.Platform,
  home: string,
  environment: NodeJS.ProcessEnv,
): string[] {
  if (platform === 'win32') {
    const local = environment.LOCALAPPDATA || win32.join(home, 'AppData', 'Local')
    const inHome = (path: string) => win32.join(home, path)
    const installed = win32.join(local, 'Programs', program, `${program}.exe`)
    return {
      claude: [inHome('.local/bin/claude.exe'), inHome('.claude/local/claude.exe'), installed],
      codex: [inHome('.local/bin/codex.exe'), installed],
      kimi: [inHome('.kimi-code/bin/kimi.exe')],
    }[program]
  }
  const shared = [
    `/opt/homebrew/bin/${program}`,
    `/usr/local/bin/${program}`,
    posix.join(home, '.local/bin', program),
  ]
  const npm = posix.join(home, '.npm-global/bin', program)
  return {
    claude: [posix.join(home, '.claude/local/claude'), ...shared, npm],
    codex: [...shared, npm],
    kimi: [posix.join(home, '.kimi-code/bin/kimi'), ...shared],
  }[program]
}

export const resolveAgentBin = createAgentProgramFinder()
export const resolveClaudeBin = () => resolveAgentBin('claude')
