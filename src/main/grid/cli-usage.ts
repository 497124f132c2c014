/*
 * Reports plan usage of two coding agents from the JSONL files under the home folder. For claude
 * it adds up the tokens of messages in recent transcripts; for codex it takes the rate limits
 * noted last in the newest session log. Each figure is read on its own, so one can be null while
 * the other is there. The returned function keeps what it read from claude's transcripts between
 * calls, so it should be created once and called repeatedly.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { type CliUsageReport, NO_USAGE, type UsageWindow } from '../../shared/grid/types.ts'
import { isRecord, record, text } from '../../shared/values.ts'
import { timeOf } from './subagents.ts'
import {
  type FoundFile,
  findJsonlFiles,
  parseRow,
  readLastLines,
  readWhenChanged,
} from './transcript-lines.ts'

const CODEX_WINDOW_MS = 7 * 24 * 60 * 60_000
const CODEX_TAIL_BYTES = 256 * 1024
const CLAUDE_WINDOW_MS = 5 * 60 * 60_000
const CLAUDE_TAIL_BYTES = 4 * 1024 * 1024
/** Each subagent writes a transcript of its own. Those that don't change are read once. */
const CLAUDE_MAX_FILES = 400

/** Plan usage from the files that the agents' programs keep. No provider is asked. */
export function createCliUsage(home = homedir()) {
  // Results are reused while a file's time and size stay the same, so `spending` must not depend
  // on the current time: it keeps rows of any age, and claudeUsage applies the window.
  const readSpending = readWhenChanged(spending)

  function claudeUsage(now: number): CliUsageReport['claude'] {
    const since = now - CLAUDE_WINDOW_MS
    const files = findJsonlFiles(join(home, '.claude', 'projects'), 3)
      .filter(({ stats }) => stats.mtimeMs >= since)
      .sort((a, b) => b.stats.mtimeMs - a.stats.mtimeMs)
      .slice(0, CLAUDE_MAX_FILES)
    // Each part of a message repeats what the whole has cost so far, and so do copied sessions.
    const messages = new Map(readSpending(files).flatMap((rows) => [...rows]))
    const tokens5h = [...messages.values()].reduce(
      (sum, { at, tokens }) => (at >= since ? sum + tokens : sum),
      0,
    )
    return tokens5h > 0 ? { tokens5h, files: files.length } : null
  }

  return (now = Date.now()): CliUsageReport => ({
    ...NO_USAGE,
    claude: orNull(() => claudeUsage(now)),
    codex: orNull(() => codexUsage(join(home, '.codex', 'sessions'), now)),
  })
}

/** Other programs' files: whatever goes wrong with them costs their own figure alone. */
function orNull<Value>(read: () => Value | null): Value | null {
  try {
    return read()
  } catch {
    return null
  }
}

/** The tokens of each message in a transcript. A row without a message's id counts alone. */
function spending(file: FoundFile): Map<unknown, { at: number; tokens: number }> {
  const messages = new Map<unknown, { at: number; tokens: number }>()
  for (const line of readLastLines(file, CLAUDE_TAIL_BYTES)) {
    const row = line.includes('"usage"') ? parseRow(line) : null
    const { id, usage } = record(row?.message)
    const at = timeOf(row?.timestamp)
    if (at === null || !isRecord(usage)) continue
    const counts = [usage.input_tokens, usage.output_tokens, usage.cache_creation_input_tokens]
    const tokens = counts.reduce<number>((sum, count) => sum + (Number(count) || 0), 0)
    // A later row of the same message replaces the earlier one instead of adding to it. A fresh
    // Symbol equals no other key, so rows without an id also survive the merge across files.
    messages.set(text(id) || Symbol(), { at, tokens })
  }
  return messages
}

function codexUsage(sessions: string, now: number): CliUsageReport['codex'] {
  const [newest] = findJsonlFiles(sessions, 4).sort((a, b) => b.stats.mtimeMs - a.stats.mtimeMs)
  if (!newest || now - newest.stats.mtimeMs > CODEX_WINDOW_MS) return null
  // Goes from the end, so that the last row with limits wins.
  for (const line of readLastLines(newest, CODEX_TAIL_BYTES).toReversed()) {
    if (!line.includes('rate_limits')) continue
    // Text before the first brace is cut off. Without a brace, slice(-1) leaves one character,
    // which parseRow turns into null.
    const limits = findRateLimits(parseRow(line.slice(line.indexOf('{'))), 6)
    if (!limits) continue
    const windows = [limits.primary, limits.secondary].map(record).flatMap(usageWindow)
    // The newest limits decide: if neither window has a numeric percentage, older rows aren't
    // tried.
    if (windows.length === 0) return null
    return {
      plan: text(limits.plan_type) || null,
      windows,
      asOf: Math.round(newest.stats.mtimeMs),
    }
  }
  return null
}

/**
 * Searches depth first, an object's own rate_limits before nested ones, at most `levels` steps
 * down: payload.info.rate_limits is found after two.
 */
function findRateLimits(value: unknown, levels: number): Record<string, unknown> | null {
  if (typeof value !== 'object' || value === null) return null
  const own = record(value).rate_limits
  if (isRecord(own)) return own
  if (levels === 0) return null
  for (const inner of Object.values(value)) {
    const found = findRateLimits(inner, levels - 1)
    if (found) return found
  }
  return null
}

/**
 * Gives a list so that flatMap drops a limit without a numeric percentage. Minutes or a reset time
 * of 0 become null.
 */
function usageWindow(limit: Record<string, unknown>): UsageWindow[] {
  const { used_percent: percent, window_minutes: minutes, resets_at: resetsAt } = limit
  if (typeof percent !== 'number') return []
  return [
    {
      pct: Math.round(percent),
      windowMinutes: Number(minutes) || null,
      resetsAt:
        typeof resetsAt === 'number' || typeof resetsAt === 'string' ? resetsAt || null : null,
    },
  ]
}
