/*
 * Takes stock of the coding agents on this machine from the files they leave. Each collection
 * picks the recent transcripts, parses them, and has them shared out among the live terminals;
 * what it returns also holds the number of live sockets.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AgentCensus } from '../../shared/grid/types.ts'
import { isRunning } from '../application/programs/process-status.ts'
import { readFolder } from '../application/storage/files.ts'
import type { AgentRuns } from './agent-runs.ts'
import { claimTranscripts, type LiveSession } from './claim-transcripts.ts'
import { findJsonlFiles, readWhenChanged } from './transcript-lines.ts'
import { parseTranscript } from './transcripts.ts'

const SOCK_DIR = '/tmp/cc-socks'
const ACTIVE_WINDOW_MS = 6 * 60 * 60_000
const MAX_FILES = 40

/** Reads what coding agents write about themselves. Runs nothing, asks nobody and writes nothing. */
export function createAgentCensus(home = homedir(), socketFolder = SOCK_DIR) {
  const projects = join(home, '.claude', 'projects')
  const readTranscripts = readWhenChanged(parseTranscript)

  return function collect(liveSessions: readonly LiveSession[], agents: AgentRuns): AgentCensus {
    const now = Date.now()
    // Only age and order by modification time decide which files are parsed: of 50 recent ones,
    // the 10 that have been quiet longest are dropped.
    const recent = findJsonlFiles(projects, 1)
      .filter(({ stats }) => now - stats.mtimeMs <= ACTIVE_WINDOW_MS)
      .sort((a, b) => b.stats.mtimeMs - a.stats.mtimeMs)
      .slice(0, MAX_FILES)
    // The parser answers null for some files, and those must not reach the sharing out.
    const transcripts = readTranscripts(recent).filter((transcript) => transcript !== null)
    return {
      generatedAt: now,
      ...claimTranscripts(liveSessions, transcripts, agents, now, home),
      socks: countLiveSockets(socketFolder),
    }
  }
}

/** A socket is named after the process that listens on it. */
function countLiveSockets(folder: string): number {
  const pids = readFolder(folder).map(({ name }) => Number(name.replace(/\.sock$/, '')))
  // A name that is no number gives NaN, which fails the comparison just as 0 does.
  return pids.filter((pid) => pid > 0 && isRunning(pid)).length
}
