import { isAbsolute } from 'node:path'
import type { Page } from '../../host/api.ts'
import type { onboardingChannels } from '../../shared/channels/onboarding.ts'
import { text } from '../../shared/values.ts'
import { withProgramPath } from '../agents/agent-environment.ts'
import { resolveClaudeBin } from '../agents/agent-programs.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'
import { isFolder } from '../application/storage/files.ts'
import type { createTerminals } from '../terminals/index.ts'
import { terminalEnvironment } from '../terminals/launch.ts'
import { OUTSIDE_ROOTS } from '../workspaces/path-boundary.ts'
import type { PathGuard } from '../workspaces/path-guard.ts'
import { setupTerminalArguments } from './setup-arguments.ts'
import { buildSetupPrompt } from './setup-prompt.ts'
import { createSetupRuns } from './setup-runs.ts'

interface Neighbours {
  workspaces: Pick<PathGuard, 'assertAllowedPath'>
  terminals: Pick<ReturnType<typeof createTerminals>, 'startSession' | 'endSession'>
}

/** The operator's own `claude` sets up a folder that was just connected. */
export function onboardingHandlers(
  app: Pick<App, 'appendCommandLog' | 'owners' | 'registerOwnedChild' | 'startup'>,
  { workspaces, terminals }: Neighbours,
): HandlersOf<typeof onboardingChannels> {
  const runs = createSetupRuns(app)

  function allowedRoot(rootPath: unknown): string {
    const path = text(rootPath)
    // A relative path would stand for a place in the folder that this process happens to run in.
    if (!isAbsolute(path)) throw new Error(OUTSIDE_ROOTS)
    const root = workspaces.assertAllowedPath(path)
    if (!isFolder(root)) throw new Error('Workspace root is not a directory')
    return root
  }

  /** Collects what starting `claude` takes. Fails when the page has gone meanwhile. */
  async function prepare(page: Page, rootPath: unknown, environment: NodeJS.ProcessEnv) {
    const ticket = app.owners.capture(page)
    const root = allowedRoot(rootPath)
    const program = await resolveClaudeBin()
    if (!program) throw new Error('claude-not-found')
    const env = await withProgramPath(program, environment)
    if (!app.owners.isCurrent(ticket)) throw new Error('requester-gone')
    return { owner: page, ticket, root, program, env }
  }

  return {
    'kelvo:getSetupPrompt': (_page, rootPath) =>
      envelope(() => ({ ok: true as const, prompt: buildSetupPrompt(allowedRoot(rootPath)) }), {
        prompt: '',
      }),

    'kelvo:launchSetupStream': (page, rootPath) =>
      envelope(async () => {
        const order = await prepare(page, rootPath, scrubEnvSecrets(process.env))
        return { ok: true as const, runId: runs.start(order) }
      }),

    'kelvo:cancelSetupStream': (page, runId) => {
      runs.cancel(page, text(runId))
      return { ok: true }
    },

    'kelvo:launchSetupTerminal': (page, rootPath) =>
      envelope(async () => {
        const { ticket, root, program, env } = await prepare(page, rootPath, terminalEnvironment())
        const title = 'Workspace setup — Claude Code'
        const { id } = terminals.startSession({
          owner: page,
          program,
          args: setupTerminalArguments(buildSetupPrompt(root)),
          cwd: root,
          env: env as Record<string, string>,
          // The session ends with the page that shows it, whatever the folder's policy.
          persistent: false,
          context: {
            surface: 'onboarding',
            agent: 'oskin',
            title,
            source: 'orrelin-os-onboarding',
          },
          reason: 'onboarding-setup-terminal',
          label: 'Onboarding setup terminal',
          loggedCommand: 'claude <setup prompt>',
        })
        if (!app.owners.isCurrent(ticket)) {
          await terminals.endSession(page, id)
          throw new Error('requester-gone')
        }
        return { ok: true as const, sessionId: id, cwd: root }
      }),
  }
}
