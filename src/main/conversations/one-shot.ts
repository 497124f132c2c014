import { readChatEvent } from '../../shared/conversations/chat-events.ts'
import { parseJson } from '../../shared/values.ts'
import { scrubChatEnv, withProgramPath } from '../agents/agent-environment.ts'
import type { App, OwnedChildKind } from '../application/app.ts'
import { type CapturedProgram, captureProgram } from '../application/programs/capture-program.ts'
import { redact } from '../application/storage/redact.ts'
import { textArgument } from './backends/backend.ts'
import { isolationArguments, READ_ONLY_ARGUMENTS } from './backends/claude.ts'

interface OneShot {
  /** The path of `claude`. */
  claude: string
  cwd: string
  model: string
  persona: string
  prompt: string
  kind: OwnedChildKind
  reason: string
  totalMs: number
  outputBytes: number
  graceMs?: number
  signal?: AbortSignal
}

export interface OneShotEnd extends CapturedProgram {
  /** The answer, trimmed. Empty when the program failed, or was ended before it was done. */
  text: string
  /** What went wrong, in the program's own words; may be empty. */
  problem: string
}

/**
 * Asks `claude` once and waits for the whole answer, which counts whatever the exit code: a hook of the
 * operator's may fail after a good reply. No page owns the program, so it goes on after a reload.
 */
export async function askOnce(
  app: Pick<App, 'registerOwnedChild' | 'startup'>,
  { claude, model, persona, prompt, ...run }: OneShot,
): Promise<OneShotEnd> {
  const end = await captureProgram(app, {
    ...run,
    program: claude,
    args: [
      ...['-p', textArgument(prompt)],
      ...isolationArguments(app.startup.CREDS_DIR),
      ...['--model', model],
      ...READ_ONLY_ARGUMENTS,
      ...['--output-format', 'json'],
      ...['--append-system-prompt', textArgument(persona)],
    ],
    env: await withProgramPath(claude, scrubChatEnv(process.env)),
    owner: null,
  })
  if (end.stopped || end.signal) return { ...end, text: '', problem: '' }
  // The result alone, or a list of all events when the operator's settings say "verbose".
  const moments = [parseJson(end.stdout)].flat().map(readChatEvent)
  const outcome = moments.findLast((moment) => moment?.kind === 'result')
  const said = (outcome?.text ?? end.stdout).trim()
  // Errors are printed where answers are: only the result's `isError` tells them apart.
  return outcome?.isError
    ? { ...end, text: '', problem: redact(said) }
    : { ...end, text: said, problem: redact(end.stderr).trim() }
}
