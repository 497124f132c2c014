import type { BoardroomDebate, BoardroomTurn } from '../../../shared/boardroom/types.ts'

const ISSUE = '**Issue:**'
const TURN = /^##\s+Turn\s+(\d+)\s+[—-]\s+(.*)$/
const SPEAKER = /^([^(·]+)(?:\(([^)]*)\)\s*)?(?:·(.*))?$/

/** Reads the Markdown of one debate. What stands before the first turn belongs to none. */
export function parseDebate(content: string, file: string): BoardroomDebate {
  const text = content.replaceAll('\r\n', '\n')
  const lines = text.split('\n')
  const title = lines.find((line) => /^#\s/.test(line))?.slice(1)
  return {
    file,
    title: title?.trim() || file || 'Boardroom Debate',
    issue: issueOf(text),
    turns: turnsOf(lines),
  }
}

/** The paragraph behind `**Issue:**`. Left out while nothing ends it: it may still be in the writing. */
function issueOf(text: string): string {
  const start = text.indexOf(ISSUE)
  if (start < 0) return ''
  const rest = `\n${text.slice(start + ISSUE.length).trimStart()}`
  const end = rest.search(/\n(?:[^\S\n]*\n|---)/)
  return rest.slice(0, Math.max(end, 0)).trim()
}

function turnsOf(lines: string[]): BoardroomTurn[] {
  const turns: { header: Omit<BoardroomTurn, 'body'>; body: string[] }[] = []
  for (const line of lines) {
    const header = readHeader(line)
    if (header) turns.push({ header, body: [] })
    else turns.at(-1)?.body.push(line)
  }
  return turns.map(({ header, body }) => {
    const text = body.join('\n').trim()
    return { ...header, body: text.replace(/(?:^|\n)---$/, '').trim() }
  })
}

function readHeader(line: string): Omit<BoardroomTurn, 'body'> | null {
  const [, number, rest = ''] = TURN.exec(line) ?? []
  const [, agent, role = '', time = ''] = SPEAKER.exec(rest.trim()) ?? []
  return number && agent
    ? { n: Number(number), agent: agent.trim(), role: role.trim(), time: time.trim() }
    : null
}
