import { join } from 'node:path'
import type { MailAction } from '../../shared/mail/actions.ts'
import type { MailActionResult, MailSyncResult } from '../../shared/mail/types.ts'
import { parseRecord } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { newRunId } from '../application/command-log.ts'
import { captureProgram } from '../application/programs/capture-program.ts'
import { NODE_BIN } from '../application/programs/processes.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'

const ACTION = { name: 'mail-action', totalMs: 30_000, outputBytes: 2 * 1024 * 1024 }
const SYNC = { name: 'mail-sync', totalMs: 120_000, outputBytes: 4 * 1024 * 1024 }

/**
 * For programs that aren't ended with the app: a message on its way must arrive. They end by
 * themselves, soon and at the latest at their own limit.
 */
const UNOWNED: Pick<App, 'registerOwnedChild'> = { registerOwnedChild: () => null }

interface ScriptRun {
  script: typeof ACTION | typeof SYNC
  args: string[]
  input?: string
  registry: Pick<App, 'registerOwnedChild'>
  log: {
    event: 'mail.action' | 'mail.sync'
    label: string
    command: string
    failuresOnly?: boolean
  }
}

/** The mailbox is changed and read by scripts, whose last line of output is their answer. */
export function createMailScripts({
  startup,
  appendCommandLog,
  registerOwnedChild,
}: Pick<App, 'startup' | 'appendCommandLog' | 'registerOwnedChild'>) {
  const cwd = startup.APP_ROOT

  async function run({ script, args, input, registry, log }: ScriptRun) {
    const runId = newRunId()
    const end = await captureProgram(registry, {
      program: NODE_BIN,
      args: [join(cwd, 'scripts', `${script.name}.cjs`), ...args, '--json'],
      cwd,
      env: { ...scrubEnvSecrets(process.env), KELVO_MAIN_FOLDER: startup.MAIN_FOLDER },
      input,
      owner: null,
      kind: 'command',
      reason: script.name,
      totalMs: script.totalMs,
      graceMs: 0,
      outputBytes: script.outputBytes,
    })
    const answer = lastRecord(end.stdout)
    const isDone = answer?.ok === true
    if (!isDone || !log.failuresOnly) {
      const { event, label, command } = log
      const exitStatus = end.exitCode ?? 1
      const outcome = isDone ? event : (`${event}_failed` as const)
      appendCommandLog({ event: outcome, runId, label, command, cwd, exitStatus })
    }
    return { answer, hasSucceeded: end.exitCode === 0, hasStarted: !end.startError }
  }

  return {
    async act(request: MailAction): Promise<MailActionResult> {
      const { action } = request
      const isLetter = action === 'send-reply' || action === 'send-new'
      const threadId = 'threadId' in request ? [request.threadId] : []
      const label = 'label' in request ? [request.label] : []
      const create = 'create' in request && request.create ? ['--create'] : []
      const { answer, hasSucceeded, hasStarted } = await run({
        script: ACTION,
        args: [action, ...threadId, ...label, ...create],
        input: isLetter ? JSON.stringify(request) : undefined,
        registry: UNOWNED,
        log: {
          event: 'mail.action',
          label: `Mail action: ${action}`,
          command: ['mail-action', action, ...threadId, '--json'].join(' '),
        },
      })
      const error = hasSucceeded ? 'invalid-action-output' : 'action-failed'
      const mayBeSent = isLetter && hasStarted && { mayBeSent: true as const }
      return (answer as MailActionResult | null) ?? { ok: false, error, ...mayBeSent }
    },

    /** Leaves these actions to one program, which goes on when the app has ended. */
    leaveBehind(requests: readonly MailAction[]): void {
      void run({
        script: ACTION,
        args: ['all'],
        input: JSON.stringify(requests),
        registry: UNOWNED,
        log: { event: 'mail.action', label: 'Mail action: all', command: 'mail-action all --json' },
      })
    },

    async sync(args: string[], source: 'manual' | 'automatic'): Promise<MailSyncResult> {
      const { answer, hasSucceeded } = await run({
        script: SYNC,
        args,
        registry: { registerOwnedChild },
        log: {
          event: 'mail.sync',
          label: source === 'manual' ? 'Mail sync' : 'Mail auto-sync',
          command: ['mail-sync', ...args, '--json'].join(' '),
          // Only failures of automatic syncs are logged: the others would fill the log.
          failuresOnly: source === 'automatic',
        },
      })
      const error = hasSucceeded ? 'invalid-sync-output' : 'sync-failed'
      return (answer as MailSyncResult | null) ?? { ok: false, error }
    },
  }
}

function lastRecord(output: string): Record<string, unknown> | null {
  return parseRecord(output.trim().split('\n').at(-1) ?? '')
}
