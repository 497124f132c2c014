import { homedir } from 'node:os'
import { join } from 'node:path'
import { text } from '../../shared/values.ts'
import { isRunning, readProcessStatus } from '../application/programs/process-status.ts'
import { readFolder, readJsonRecord, writeJson } from '../application/storage/files.ts'

/** The process that each of the app's terminals began with, and the terminal's id. */
export type TerminalProcesses = ReadonlyMap<number, string>

/** A session of `claude`, as its process tells of it. */
export interface AgentRun {
  /** Names its transcript too. */
  sessionId: string
  /** 0 for one of an earlier run of the app. */
  pid: number
  /** The app's terminal that it runs or ran in; null outside the app. */
  terminal: string | null
  /** When it was first missed, in ms; null while it runs. */
  endedAt: number | null
}

export interface AgentRuns {
  runs: AgentRun[]
  /** Terminals whose agent doesn't tell its session, as older ones don't. */
  untold: string[]
}

const MOST_KEPT = 200

/**
 * Knows which agent's session belongs to which terminal. An agent that ends takes its record with
 * it: to know its session later, `look` has to be called while it runs.
 */
export function createAgentRuns(file: string, home = homedir()) {
  const runs = new Map<string, AgentRun>()
  // Stored sessions have ended, but for those whose agents tell of themselves again.
  for (const [sessionId, terminal] of Object.entries(readJsonRecord(file) ?? {})) {
    const place = text(terminal) || null
    runs.set(sessionId, { sessionId, pid: 0, terminal: place, endedAt: Date.now() })
  }

  function save(): void {
    const kept = [...runs.values()].slice(-MOST_KEPT)
    try {
      writeJson(file, Object.fromEntries(kept.map((run) => [run.sessionId, run.terminal])), 0o600)
    } catch {
      // Agents that ended here may show once more after the next start.
    }
  }

  return function look(terminals: TerminalProcesses, now = Date.now()): AgentRuns {
    const running = runningAgents(join(home, '.claude', 'sessions'))
    for (const run of runs.values()) {
      if (!running.has(run.sessionId)) run.endedAt ??= now
    }
    let isAnyNew = false
    for (const [sessionId, pid] of running) {
      const known = runs.get(sessionId)
      if (known?.pid === pid && known.terminal !== null) {
        // An agent keeps its terminal, also while it outlives that by a moment.
        known.endedAt = null
        continue
      }
      const terminal = terminalOf(pid, terminals)
      runs.delete(sessionId)
      runs.set(sessionId, { sessionId, pid, terminal, endedAt: null })
      isAnyNew ||= known?.pid !== pid || known.terminal !== terminal
    }
    if (isAnyNew) save()
    const told = new Set([...runs.values()].map((run) => run.endedAt === null && run.terminal))
    const untold = [...terminals].filter(([pid, id]) => !told.has(id) && mayHoldAgent(pid))
    return { runs: [...runs.values()], untold: untold.map(([, id]) => id) }
  }
}

/** The process id of each session. Single questions, such as the app's own, are no sessions to watch. */
function runningAgents(folder: string): Map<string, number> {
  const running = new Map<string, number>()
  for (const { name } of readFolder(folder)) {
    const agent = name.endsWith('.json') && readJsonRecord(join(folder, name))
    if (!agent || agent.entrypoint === 'sdk-cli') continue
    const pid = Number(agent.pid)
    if (isSameProcess(pid, text(agent.procStart))) running.set(text(agent.sessionId), pid)
  }
  return running
}

/** A killed agent leaves its record, and its process id may be another program's by now. */
function isSameProcess(pid: number, startedAt: string): boolean {
  const status = readProcessStatus(pid)
  if (status) return !startedAt || status.startedAt === startedAt
  return pid > 0 && isRunning(pid)
}

function terminalOf(pid: number, terminals: TerminalProcesses): string | null {
  for (let process = pid; process > 0; process = readProcessStatus(process)?.parent ?? 0) {
    const terminal = terminals.get(process)
    if (terminal !== undefined) return terminal
  }
  return null
}

/** Whether `claude` runs in front in a terminal. Where the system doesn't tell, it may. */
function mayHoldAgent(pid: number): boolean {
  const shell = readProcessStatus(pid)
  return !shell || readProcessStatus(shell.foregroundGroup)?.name === 'claude'
}
