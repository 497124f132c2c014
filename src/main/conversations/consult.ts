import { takeFinalSuggestion } from '../../shared/conversations/markers.ts'
import type { ConsultReply } from '../../shared/conversations/types.ts'
import { resolveClaudeBin } from '../agents/agent-programs.ts'
import type { App } from '../application/app.ts'
import { newRunId } from '../application/command-log.ts'
import { CHAT_FAST_MODEL } from './backends/claude.ts'
import { askOnce } from './one-shot.ts'
import { consultHistoryBlock } from './recent-talk.ts'

/** Below the time after which the mail assistant, who asks, gives up. */
const CONSULT_TIMEOUT_MS = 150_000
const OUTPUT_BYTES = 2 * 1024 * 1024

const CONSULT_RULES = [
  'You are in Consult mode: a quick chat exchange, not a work session.',
  'Keep replies short and conversational.',
  "If the operator's ask is really a work order — file changes, builds, multi-step execution — answer briefly, then end your reply with this exact line: [[suggest-mode:work|<one-line reason>]]",
  'Otherwise never emit that sentinel.',
]

export function consultPersona(preamble: string): string {
  return [preamble, ...CONSULT_RULES].join(' ')
}

interface ConsultFolders {
  preamble(agentId: string): string
  folder(): string
}

/** One question, one answer: for screens that show no conversation. */
export function createConsult(
  app: Pick<App, 'appendCommandLog' | 'registerOwnedChild' | 'startup'>,
  { preamble, folder }: ConsultFolders,
) {
  return async (agentId: string, message: string, history: unknown): Promise<ConsultReply> => {
    // Before the first wait: the operator may go on to another folder.
    const cwd = folder()
    const claude = await resolveClaudeBin()
    if (!claude) return { ok: false, error: 'claude-not-found' }
    const row = { runId: newRunId(), label: `Agent consult — ${agentId}`, cwd }
    const command = 'claude -p (consult, read-only tools)'
    app.appendCommandLog({ event: 'consult.started', ...row, command })
    const end = await askOnce(app, {
      claude,
      cwd,
      model: CHAT_FAST_MODEL,
      persona: consultPersona(preamble(agentId)),
      prompt: consultHistoryBlock(history) + message,
      kind: 'consult',
      reason: 'blocking-consult',
      totalMs: CONSULT_TIMEOUT_MS,
      graceMs: 0,
      outputBytes: OUTPUT_BYTES,
    })
    if (end.text) {
      app.appendCommandLog({ event: 'consult.completed', ...row, exitStatus: end.exitCode ?? 0 })
      const { text, reason } = takeFinalSuggestion(end.text)
      return {
        ok: true,
        text,
        ...(reason !== null && { suggestMode: { mode: 'work', reason } }),
      }
    }
    const isMissing = end.startError?.code === 'ENOENT'
    const exitStatus = isMissing ? 127 : (end.exitCode ?? 1)
    const detail = end.problem || undefined
    app.appendCommandLog({ event: 'consult.failed', ...row, exitStatus, detail })
    return { ok: false, error: isMissing ? 'claude-not-found' : 'consult-failed' }
  }
}
