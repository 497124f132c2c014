/*
 * Rebuilds from transcript lines which subagents a session started and how each ended. A spawn
 * enters a child as running. Its tool result then ends it or, for an agent launched in the
 * background, links the agent's id to the child, which a later notice ends. Lines must therefore
 * come in the order they were written. From the resulting list, currentBatch separates the last
 * run's children from those of earlier runs.
 */
import type { SubagentChild } from '../../shared/grid/types.ts'
import { record, text } from '../../shared/values.ts'
import { parseRow } from './transcript-lines.ts'

const MAX_CHILDREN = 100
/** A session that starts its next subagent within that time is still at the same work. */
const BATCH_GAP_MS = 45_000
const RESULT_UNITS = 280

export function timeOf(value: unknown): number | null {
  const time = Date.parse(text(value))
  return Number.isNaN(time) ? null : time
}

/** A message is a text or a list of blocks. */
export function blocksOf(row: Record<string, unknown>): Record<string, unknown>[] {
  const { content } = record(row.message)
  if (typeof content === 'string') return [{ type: 'text', text: content }]
  return Array.isArray(content) ? content.map(record) : []
}

function resultText({ content }: Record<string, unknown>): string {
  if (typeof content === 'string') return content
  if (!Array.isArray(content)) return ''
  return content.map((block) => text(record(block).text)).join(' ')
}

/** The raw JSON of a line writes line breaks as "\n". */
function flatten(result: string): string | null {
  // Escaped breaks become spaces first, so that the next step collapses them with the rest:
  // `done\n\n ok` gives `done ok`.
  const flat = result.replaceAll('\\n', ' ').replace(/\s+/g, ' ').trim()
  return flat.slice(0, RESULT_UNITS) || null
}

/** Every subagent that a session started, with what became of it, as its transcript tells. */
export function parseChildren(lines: readonly string[]): SubagentChild[] {
  const children: SubagentChild[] = []
  // Both maps hold the same objects as `children`, so ending a child through either one changes
  // the returned list.
  const bySpawn = new Map<string, SubagentChild>()
  const byAgent = new Map<string, SubagentChild>()

  function end(child: SubagentChild, failed: boolean, endedAt: number | null, result: string) {
    child.status = failed ? 'failed' : 'finished'
    child.endedAt = endedAt
    child.resultTail = flatten(result)
  }

  function readSpawns(row: Record<string, unknown>): void {
    for (const block of blocksOf(row)) {
      if (block.type !== 'tool_use' || block.name !== 'Agent') continue
      const input = record(block.input)
      const child: SubagentChild = {
        id: text(block.id) || `agent-${children.length}`,
        name: text(input.description).slice(0, 80) || 'subagent',
        agentType: text(input.subagent_type).slice(0, 60) || 'general-purpose',
        model: text(input.model).slice(0, 40) || null,
        startedAt: timeOf(row.timestamp),
        endedAt: null,
        status: 'running',
        background: false,
        tokens: null,
        resultTail: null,
      }
      children.push(child)
      bySpawn.set(child.id, child)
    }
  }

  function readResults(row: Record<string, unknown>): void {
    for (const block of blocksOf(row)) {
      const child = bySpawn.get(text(block.tool_use_id))
      if (block.type !== 'tool_result' || !child) continue
      const result = resultText(block)
      const [, agentId] =
        (result.includes('Async agent launched') && /agentId:\s*([\w-]{6,})/.exec(result)) || []
      // The launch message isn't the agent's result: the child stays running until a notice names
      // this id.
      if (agentId) {
        child.background = true
        byAgent.set(agentId, child)
      } else if (child.status === 'running') {
        // Only the first 200 characters are searched, so a long report that mentions an error
        // further on still counts as finished.
        end(child, /error|failed/i.test(result.slice(0, 200)), timeOf(row.timestamp), result)
      }
    }
  }

  /** Ends the subagents that a notice names. A resumed session names all that its end had stopped. */
  function readNotice(notice: string, row: Record<string, unknown>): void {
    const between = (tag: string, content: string) =>
      new RegExp(`<${tag}>(${content})</${tag}>`).exec(notice)?.[1]
    // `completed` gives finished and `killed` failed; a notice without a status counts as
    // finished.
    const failed = /fail|error|cancel|kill|stop/.test(between('status', '[a-z_]+') ?? '')
    for (const [, id] of notice.matchAll(/<task-id>([^<]*)<\/task-id>/g)) {
      const child = byAgent.get(id!.trim())
      // Skips unknown ids as well as children that have ended, so a repeated notice changes
      // nothing.
      if (child?.status !== 'running') continue
      end(child, failed, timeOf(row.timestamp), between('result', '.*?') ?? '')
      child.tokens = Number(between('subagent_tokens', '\\d+')) || null
    }
  }

  for (const line of lines) {
    // Transcripts are megabytes, and few of their lines are about subagents.
    const isNotice = line.includes('task-notification') && line.includes('task-id')
    // A result line is parsed only if it names a spawn already read, so `bySpawn` has to fill up
    // while the lines go by.
    const mayMatter = isNotice || line.includes('"Agent"') || namesOneOf(bySpawn, line)
    const row = mayMatter ? parseRow(line) : null
    if (row?.type === 'assistant') readSpawns(row)
    if (row?.type === 'user') readResults(row)
    if (!row || !isNotice) continue
    // `between` finds only the first match in its text, so each notice is read apart to get its
    // own status and result.
    for (const notice of line.split('<task-notification>')) readNotice(notice, row)
  }
  return children.slice(0, MAX_CHILDREN)
}

function namesOneOf(spawns: ReadonlyMap<string, unknown>, line: string): boolean {
  if (spawns.size === 0) return false
  for (const [, id] of line.matchAll(/"tool_use_id"\s*:\s*"([^"]*)"/g)) {
    if (spawns.has(id!)) return true
  }
  return false
}

/** A transcript keeps the subagents of every run: only the last run's are of interest. */
export function currentBatch(children: readonly SubagentChild[]): {
  current: SubagentChild[]
  prior: number
} {
  let first = 0
  children.forEach((child, index) => {
    const batch = children.slice(first, index)
    // A missing end counts as minus infinity, so the known ends decide. If none is known, or the
    // child has no start, the gap isn't finite and no new batch begins.
    const ends = batch.map(({ endedAt }) => endedAt ?? Number.NEGATIVE_INFINITY)
    const isOver = batch.length > 0 && batch.every(({ status }) => status !== 'running')
    const gap = (child.startedAt ?? Number.NEGATIVE_INFINITY) - Math.max(...ends)
    // If the batch's last end is at 130 s, a child started at 170 s joins it (gap 40 s) and one
    // started at 180 s begins a new batch (gap 50 s). While one child still runs, later ones stay
    // in its batch.
    if (isOver && Number.isFinite(gap) && gap > BATCH_GAP_MS) first = index
  })
  return { current: children.slice(first), prior: first }
}
