import { transcriptId } from '../../shared/terminals/transcript-id.ts'
import type { TerminalSessionContext } from '../../shared/terminals/types.ts'
import { scrubLines, scrubSecrets } from './clean-text.ts'
import type { SessionText } from './session-text.ts'

/** What is known of a session when it starts. */
export interface TranscriptHead {
  id: string
  cwd: string
  context: TerminalSessionContext
  agent: string
  startedAt: string
}

const TAIL_LINES = 10
const TAIL_UNITS = 1024
const NOTHING = '_No terminal output captured._'

export function transcriptText(
  { id, cwd, context, agent, startedAt }: TranscriptHead,
  exitCode: number | string,
  text: Pick<SessionText, 'lines' | 'isCut' | 'narrowest'>,
): string {
  const surface = context.surface
  const fields = {
    id: transcriptId(id),
    type: 'session',
    title:
      context.title ||
      `Terminal session — ${agent || surface || 'system'} — ${startedAt.slice(0, 10)}`,
    status: 'active',
    agent,
    client: context.client || '_global',
    surface: surface || 'terminal',
    source: context.source || 'orrelin-os-terminal',
    cwd,
    started: startedAt,
    ended: new Date().toISOString(),
    exit: exitCode,
    truncated: text.isCut(),
  }
  const head = Object.entries(fields).map(([key, value]) => `${key}: ${oneLine(String(value))}`)
  return `---\n${head.join('\n')}\n---\n${transcriptBody(text.lines(), text.narrowest())}\n`
}

/** Folder names and titles may hold anything, line ends and secrets included. */
function oneLine(value: string): string {
  return scrubSecrets(value.replace(/\p{Cc}|[\u2028\u2029]/gu, ' '))
}

export function transcriptBody(lines: readonly string[], width: number): string {
  const body = scrubLines(lines, width)
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  return body || NOTHING
}

/** The text below the front matter. */
export function linesOfTranscript(transcript: string): string[] {
  const body = transcript.slice(transcript.indexOf('\n---\n') + '\n---\n'.length).trimEnd()
  return body === NOTHING ? [] : body.split('\n')
}

/** Several blank lines become one, and none comes first. */
export function lastLines(lines: readonly string[]): string {
  return lines
    .filter((line, index) => line || lines[index - 1])
    .slice(-TAIL_LINES)
    .join('\n')
    .slice(-TAIL_UNITS)
}
