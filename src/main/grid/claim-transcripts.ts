import { resolve } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { AdoptedSession, AgentCensus } from '../../shared/grid/types.ts'
import type { AgentRuns } from './agent-runs.ts'
import { timeOf } from './subagents.ts'
import type { TranscriptSummary } from './transcripts.ts'

/** One of the app's own terminal sessions. */
export interface LiveSession {
  id: string
  cwd: string
  /** ISO time. */
  startedAt: string
}

const ADOPTED_WINDOW_MS = 45 * 60_000
/** A transcript written that recently is still being written. */
const BUSY_WINDOW_MS = 60_000
/** An agent that was ended writes its last rows by then. Later ones are another agent's. */
const LAST_ROWS_MS = 10_000
/** An agent may have noted its start a little before the terminal did. */
const CLAIM_SLACK_MS = 120_000
const SUPERSEDED_SLACK_MS = 60_000

/**
 * Gives each terminal session the transcripts of the agents that run and ran in it. Whatever belongs
 * to none is a session outside the app. Transcripts come newest first.
 */
export function claimTranscripts(
  liveSessions: readonly LiveSession[],
  transcripts: readonly TranscriptSummary[],
  { runs, untold }: AgentRuns,
  now: number,
  home: string,
): Pick<AgentCensus, 'children' | 'prior' | 'adopted'> {
  const unclaimed = new Set(transcripts)
  const children: AgentCensus['children'] = {}
  const prior: AgentCensus['prior'] = {}

  function claim(id: string, current: TranscriptSummary[], earlier: TranscriptSummary[]): void {
    for (const transcript of [...current, ...earlier]) unclaimed.delete(transcript)
    children[id] = current.flatMap((run) => run.children)
    const counts = [
      ...current.map(({ priorChildren }) => priorChildren),
      ...earlier.map((run) => run.priorChildren + run.children.length),
    ]
    const before = counts.reduce((sum, count) => sum + count, 0)
    if (before > 0) prior[id] = before
  }

  const runOf = new Map(runs.map((run) => [run.sessionId, run]))
  /** Whether a transcript's agent has ended, and nobody has written to it since. */
  const isOver = ({ sessionId, lastActivityMs }: TranscriptSummary) => {
    const endedAt = runOf.get(sessionId)?.endedAt
    return typeof endedAt === 'number' && lastActivityMs <= endedAt + LAST_ROWS_MS
  }
  const isRunning = ({ sessionId }: TranscriptSummary) => runOf.get(sessionId)?.endedAt === null
  const terminalOf = ({ sessionId }: TranscriptSummary) => runOf.get(sessionId)?.terminal

  const own = transcripts.filter((run) => terminalOf(run) && (isRunning(run) || isOver(run)))
  for (const { id } of liveSessions) {
    if (untold.includes(id)) continue
    const ofTerminal = own.filter((run) => terminalOf(run) === id)
    claim(id, ofTerminal.filter(isRunning), ofTerminal.filter(isOver))
  }
  for (const transcript of own) unclaimed.delete(transcript)

  const isBusy = ({ lastActivityMs }: TranscriptSummary) => now - lastActivityMs < BUSY_WINDOW_MS
  const newestFirst = liveSessions
    .filter(({ id, cwd }) => cwd && untold.includes(id))
    .sort((a, b) => compareText(b.startedAt, a.startedAt))
  for (const session of newestFirst) {
    const candidates = [...unclaimed].filter(
      (transcript) => !runOf.has(transcript.sessionId) && mayBelong(transcript, session),
    )
    const run = likelyRun(candidates, isBusy)
    if (run) claim(session.id, [run], earlierRuns(run, candidates, isBusy))
  }

  const adopted = [...unclaimed]
    .filter(({ lastActivityMs }) => now - lastActivityMs <= ADOPTED_WINDOW_MS)
    .map(
      (transcript): AdoptedSession => ({
        ...transcript,
        repo: shortenHome(transcript.cwd, home),
        busy: isBusy(transcript) && !isOver(transcript),
        // Subagents that still seem to run have ended with their session.
        children: transcript.children.filter(
          ({ status }) => status !== 'running' || !isOver(transcript),
        ),
      }),
    )
  return { children, prior, adopted }
}

/** For agents that don't tell their session: it is guessed by folder and start. */
function mayBelong({ cwd, startedAtMs }: TranscriptSummary, session: LiveSession): boolean {
  if (!cwd || resolve(cwd) !== resolve(session.cwd)) return false
  const sessionStart = timeOf(session.startedAt)
  if (startedAtMs === null || sessionStart === null) return true
  return startedAtMs >= sessionStart - CLAIM_SLACK_MS
}

/**
 * A session runs one agent at a time. Of several that are busy, the earliest is taken, so that
 * sessions in one folder keep their transcripts from one census to the next.
 */
function likelyRun(
  candidates: readonly TranscriptSummary[],
  isBusy: (transcript: TranscriptSummary) => boolean,
): TranscriptSummary | undefined {
  const start = ({ startedAtMs }: TranscriptSummary) => startedAtMs ?? Number.NEGATIVE_INFINITY
  const [first, ...busy] = candidates.filter(isBusy)
  if (!first) return candidates[0]
  return busy.reduce((best, other) => (start(other) < start(best) ? other : best), first)
}

function earlierRuns(
  run: TranscriptSummary,
  candidates: readonly TranscriptSummary[],
  isBusy: (transcript: TranscriptSummary) => boolean,
): TranscriptSummary[] {
  const { startedAtMs } = run
  if (startedAtMs === null) return []
  const end = startedAtMs + SUPERSEDED_SLACK_MS
  return candidates.filter(
    (other) => other !== run && !isBusy(other) && other.lastActivityMs <= end,
  )
}

function shortenHome(folder: string | null, home: string): string | null {
  return folder && (folder === home || folder.startsWith(`${home}/`))
    ? `~${folder.slice(home.length)}`
    : folder
}
