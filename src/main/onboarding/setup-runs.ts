import { StringDecoder } from 'node:string_decoder'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from '../../host/api.ts'
import type { SetupNews } from '../../shared/onboarding/setup.ts'
import { parseRecord } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import type { OwnerTicket } from '../application/lifetime/owner-lifecycle.ts'
import { sendTo } from '../application/lifetime/windows.ts'
import { type ProgramEnd, runProgram } from '../application/programs/run-program.ts'
import { newSessionId } from '../terminals/sessions.ts'
import { setupEventToActivity } from './setup-activity.ts'
import { setupStreamArguments } from './setup-arguments.ts'
import { buildSetupPrompt } from './setup-prompt.ts'

/** Agents print whole files in one line; pages show no more than this. */
const LINE_LENGTH = 20_000
/** The most lines that are heard of one piece of output. No agent prints more at once. */
const MOST_LINES = 200
const FLOOD_PAUSE_MS = 100
const ERRORS_LENGTH = 1_000_000

interface SetupOrder {
  owner: Page
  ticket: OwnerTicket<Page>
  /** The path of `claude`. */
  program: string
  env: NodeJS.ProcessEnv
  root: string
}

/** Agents that set a folder up while a page shows what they do. They end with their page. */
export function createSetupRuns(
  app: Pick<App, 'appendCommandLog' | 'owners' | 'registerOwnedChild' | 'startup'>,
) {
  const runs = new Map<string, { owner: Page; work: AbortController }>()

  return {
    /** Answers the run's id at once. */
    start({ owner, ticket, program, env, root }: SetupOrder): string {
      const id = newSessionId()
      const work = new AbortController()
      const tell = (news: SetupNews) => {
        if (app.owners.isCurrent(ticket)) sendTo(owner, 'kelvo:setupActivity', { id, ...news })
      }
      const row = {
        runId: id,
        label: 'Onboarding wiring (stream)',
        cwd: root,
        command: 'claude -p <setup prompt>',
      }
      runs.set(id, { owner, work })
      app.appendCommandLog({ event: 'setup.stream.started', ...row })
      void runProgram(app, {
        program,
        args: setupStreamArguments(buildSetupPrompt(root), app.startup.CREDS_DIR),
        cwd: root,
        env,
        owner,
        kind: 'setup',
        reason: 'onboarding-wiring-stream',
        signal: work.signal,
        ...listenTo(root, tell),
      }).then((end) => {
        runs.delete(id)
        const { exitCode, startError } = end
        tell(startError ? { kind: 'error', error: startError.message } : { kind: 'done', exitCode })
        const event = exitCode === 0 ? 'setup.stream.completed' : 'setup.stream.failed'
        app.appendCommandLog({ event, ...row, exitStatus: exitStatus(end) })
      })
      return id
    },

    /** Ends a run of this page. One of another page goes on. */
    cancel(page: Page, id: string): void {
      const run = runs.get(id)
      if (run?.owner === page) run.work.abort()
    },
  }
}

function listenTo(root: string, tell: (news: SetupNews) => void) {
  const errors = new StringDecoder()
  let errorsLength = 0
  let lines = 0
  return {
    onOutput(chunk: Buffer, stream: 'stdout' | 'stderr') {
      if (stream === 'stdout') {
        lines = 0
        return
      }
      errorsLength += chunk.length
      const complaint = errors.write(chunk).trim()
      if (complaint && errorsLength <= ERRORS_LENGTH) {
        tell({ kind: 'raw', line: `[stderr] ${complaint}` })
      }
    },
    onLine(text: string) {
      const line = text.trim()
      if (!line) return
      lines += 1
      if (lines > MOST_LINES) return lines === MOST_LINES + 1 ? wait(FLOOD_PAUSE_MS) : undefined
      tell({ kind: 'raw', line: line.slice(-LINE_LENGTH) })
      const item = setupEventToActivity(parseRecord(line), root)
      if (item) tell({ kind: 'activity', item })
    },
  }
}

function exitStatus({ exitCode, signal }: ProgramEnd): number | string {
  return signal ? `signal:${signal}` : (exitCode ?? 127)
}
