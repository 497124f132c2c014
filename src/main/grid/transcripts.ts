import { basename } from 'node:path'
import type { SubagentChild } from '../../shared/grid/types.ts'
import { record, text } from '../../shared/values.ts'
import { blocksOf, currentBatch, parseChildren, timeOf } from './subagents.ts'
import { type FoundFile, parseRow, readLastLines, readPart } from './transcript-lines.ts'

/** Read from a transcript's end: subagents may have started early in a long session. */
const TAIL_BYTES = 2 * 1024 * 1024
const HEAD_BYTES = 256 * 1024
const START_BYTES = 64 * 1024
const TAIL_UNITS = 200

/** What the transcript of a coding agent's session tells about it. */
export interface TranscriptSummary {
  sessionId: string
  cwd: string | null
  model: string | null
  name: string | null
  startedAtMs: number | null
  lastActivityMs: number
  /** The agent's last words. */
  tail: string
  children: SubagentChild[]
  priorChildren: number
}

/** Null for a session that a program started, as this app's chats do: nobody works in it. */
export function parseTranscript(file: FoundFile): TranscriptSummary | null {
  const lines = readLastLines(file, TAIL_BYTES)
  const { entrypoint, ...state } = latestState(lines)
  if (entrypoint === 'sdk-cli') return null
  const head = readPart(file.path, 0, Math.min(file.stats.size, HEAD_BYTES))
  const { current, prior } = currentBatch(parseChildren(lines))
  return {
    sessionId: basename(file.path, '.jsonl'),
    ...state,
    // The head is raw JSON, in which the quotes around the name are escaped.
    name: /named this session \\"([^"\\]{1,60})\\"/.exec(head)?.[1] ?? null,
    startedAtMs: timeOf(/"timestamp"\s*:\s*"([^"]*)"/.exec(head.slice(0, START_BYTES))?.[1]),
    lastActivityMs: Math.round(file.stats.mtimeMs),
    children: current,
    priorChildren: prior,
  }
}

function latestState(
  lines: readonly string[],
): Pick<TranscriptSummary, 'cwd' | 'model' | 'tail'> & { entrypoint: string } {
  let cwd = ''
  let entrypoint = ''
  let model = ''
  let tail = ''
  for (const line of lines.toReversed()) {
    const row = parseRow(line)
    if (!row) continue
    cwd ||= text(row.cwd)
    entrypoint ||= text(row.entrypoint)
    if (row.type === 'assistant') {
      model ||= text(record(row.message).model)
      tail ||= saidIn(row).slice(0, TAIL_UNITS)
    }
    if (cwd && model && tail) break
  }
  return { cwd: cwd || null, model: model || null, tail, entrypoint }
}

function saidIn(row: Record<string, unknown>): string {
  return blocksOf(row)
    .filter(({ type }) => type === 'text' || type === 'tool_result')
    .map((block) => (typeof block.content === 'string' ? block.content : text(block.text)))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
}
