import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import {
  claudeResult,
  createStandInAgents,
  type StandInAgents,
} from '../../../stand-ins/stand-in-agents.ts'
import type { Page } from '../../host/api.ts'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import type { SetupActivityEvent } from '../../shared/onboarding/setup.ts'
import { createOwnerLifecycleGuard } from '../application/lifetime/owner-lifecycle.ts'
import { createOwnedChildren } from '../application/programs/owned-children.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { isRunning } from '../application/test-process.ts'
import { assertInsideRoots } from '../workspaces/path-boundary.ts'
import { onboardingHandlers } from './index.ts'
import { buildSetupPrompt } from './setup-prompt.ts'

type SetupApp = Parameters<typeof onboardingHandlers>[0]
type Lane = Parameters<Parameters<typeof onboardingHandlers>[1]['terminals']['startSession']>[0]

let agents: StandInAgents
beforeEach(() => {
  agents = createStandInAgents()
  vi.stubEnv('ORRELIN_CLAUDE_BIN', agents.environment.ORRELIN_CLAUDE_BIN)
  onTestFinished(() => {
    agents.remove()
    vi.unstubAllEnvs()
  })
})

function createShop() {
  const base = temporaryFolder({ 'shop/.orrelin/workspace.json': '{}', 'shop/README.md': 'Vases' })
  const root = join(base, 'shop')
  const children = createOwnedChildren()
  const owners = createOwnerLifecycleGuard()
  const log: Partial<CommandLogRow>[] = []
  const lanes: Lane[] = []
  const handlers = onboardingHandlers(
    {
      startup: { CREDS_DIR: join(base, 'secrets') },
      owners,
      registerOwnedChild: children.register,
      appendCommandLog: (row: Partial<CommandLogRow>) => log.push(row),
    } as unknown as SetupApp,
    {
      workspaces: {
        assertAllowedPath: (path) =>
          assertInsideRoots(path, [
            { key: 'shop', label: 'Shop', path: root, enabled: true, kind: 'user' },
          ]),
      },
      terminals: {
        startSession(lane) {
          lanes.push(lane)
          return { id: 'terminal' } as never
        },
        endSession: async () => ({ ok: true }),
      },
    },
  )
  onTestFinished(async () => void (await children.drain()))

  function openPage() {
    const heard: SetupActivityEvent[] = []
    const page = { send: (_channel: string, event: never) => heard.push(event) } as unknown as Page
    return {
      page,
      heard,
      launch: () => handlers['kelvo:launchSetupStream'](page, root),
      leave() {
        owners.invalidate(page)
        children.endOwnedBy(page)
      },
    }
  }
  return { base, root, handlers, openPage, log, lanes }
}

const writing = {
  type: 'assistant',
  message: { content: [{ type: 'tool_use', name: 'Write', input: { file_path: 'brief.md' } }] },
}

test('the page hears what the agent does, and the agent may do little', async () => {
  agents.play('claude', [
    { print: 'no JSON' },
    { print: writing },
    { complain: 'careful\n' },
    claudeResult('Done.'),
  ])
  const { root, openPage, log, base } = createShop()
  const { heard, launch } = openPage()
  const { runId: id } = (await launch()) as { runId: string }
  await expect.poll(() => heard.at(-1)).toEqual({ id, kind: 'done', exitCode: 0 })
  // The error output is a stream of its own, read before or after the other.
  const complaint = heard.findIndex((event) => 'line' in event && event.line.startsWith('[stderr]'))
  expect(heard.splice(complaint, 1)).toEqual([{ id, kind: 'raw', line: '[stderr] careful' }])
  expect(heard.map((event) => ('item' in event ? event.item.text : event.kind))).toEqual([
    ...['raw', 'raw', 'Writing brief.md', 'raw', 'Setup complete', 'done'],
  ])

  const [{ args, input, cwd, env }] = agents.calls('claude') as [
    ReturnType<StandInAgents['calls']>[0],
  ]
  expect({ input, cwd }).toEqual({ input: '', cwd: root })
  expect(env.PATH?.startsWith(agents.folder)).toBe(true)
  expect(args[args.indexOf('--tools') + 1]).toBe('Read,Glob,Grep,Bash,Write,Edit')
  const tools = args.indexOf('--allowedTools')
  expect(args[tools - 1]).toBe(buildSetupPrompt(root))
  expect(args.slice(tools + 1)).toEqual([
    ...['Read', 'Glob', 'Grep', 'Bash(ls:*)', 'Bash(pwd)', 'Bash(date:*)', 'Write', 'Edit'],
  ])
  expect(args[args.indexOf('--settings') + 1]).toContain(join(base, 'secrets'))
  expect(log.map(({ event, exitStatus }) => [event, exitStatus])).toEqual([
    ['setup.stream.started', undefined],
    ['setup.stream.completed', 0],
  ])
})

test('a run ends on request of its page alone, and unheard when that page leaves', async () => {
  agents.play('claude', [{ print: 'working' }, { hang: true }])
  const { handlers, openPage, log } = createShop()
  const owner = openPage()
  const stranger = openPage()
  const runs = [await owner.launch(), await owner.launch()]
  await expect.poll(() => agents.calls('claude')).toHaveLength(2)
  await expect.poll(() => owner.heard).toHaveLength(2)
  const cancel = (page: Page) =>
    handlers['kelvo:cancelSetupStream'](page, runs[0]?.ok && runs[0].runId)

  expect(await cancel(stranger.page)).toEqual({ ok: true })
  expect(agents.calls('claude').every(({ pid }) => isRunning(pid))).toBe(true)
  await cancel(owner.page)
  await expect.poll(() => owner.heard.at(-1)).toMatchObject({ kind: 'done', exitCode: null })
  expect(log.at(-1)).toMatchObject({ event: 'setup.stream.failed', exitStatus: 'signal:SIGTERM' })

  owner.leave()
  await expect.poll(() => agents.calls('claude').some(({ pid }) => isRunning(pid))).toBe(false)
  await expect.poll(() => log).toHaveLength(4)
  expect(owner.heard).toHaveLength(3)
})

test('a program that floods the run with nonsense has to wait, and its end is heard', async () => {
  agents.play('claude', [{ print: 'y\n'.repeat(200_000) }, { exit: 3 }])
  const { openPage } = createShop()
  const { heard, launch } = openPage()
  await launch()
  await expect.poll(() => heard.at(-1)).toMatchObject({ kind: 'done', exitCode: 3 })
  expect(heard.length).toBeLessThan(5000)
})

test('what stands in the way is said', async () => {
  const { base, root, handlers, openPage } = createShop()
  const { page, launch, leave } = openPage()
  expect(await launch()).toEqual({ ok: false, error: 'claude-not-found' })
  const prompt = (path: string) => handlers['kelvo:getSetupPrompt'](page, path)
  const outside = { ok: false, prompt: '', error: 'Path is outside approved roots' }
  expect(await Promise.all([prompt(base), prompt(''), prompt('shop')])).toEqual(
    Array(3).fill(outside),
  )

  agents.play('claude', [{ hang: true }])
  const launching = launch()
  leave()
  expect(await launching).toEqual({ ok: false, error: 'requester-gone' })
  rmSync(root, { recursive: true })
  expect(await launch()).toEqual({ ok: false, error: 'Workspace root is not a directory' })
  expect(agents.calls('claude')).toEqual([])
})

test('in a terminal the agent asks, and knows the prompt from its options', async () => {
  agents.play('claude', [])
  const { root, handlers, openPage, lanes } = createShop()
  const launched = handlers['kelvo:launchSetupTerminal'](openPage().page, root)
  expect(await launched).toEqual({ ok: true, sessionId: 'terminal', cwd: root })
  expect(lanes[0]?.args.slice(-3)).toEqual([
    ...['{"mcpServers":{}}', '--strict-mcp-config', buildSetupPrompt(root)],
  ])
  expect(lanes[0]).toMatchObject({ persistent: false, loggedCommand: 'claude <setup prompt>' })
})

test.each([
  [
    '{"onboarding":{"name":"Ada\\"the\\\\\\nboss\\"\\t!","firstTask":"tasks"}}',
    'Ada the boss !',
    'organize',
  ],
  ['{"onboarding":{"name":{},"firstTask":"constructor"}}', 'there', 'a useful first task'],
  ['damaged', 'there', 'a useful first task'],
])(
  'the prompt asks for a line of JSON, whatever the manifest says: %s',
  (manifest, name, offer) => {
    const root = temporaryFolder({ '.orrelin/workspace.json': manifest })
    const lines = buildSetupPrompt(root).split('\n')
    expect(lines).toHaveLength(17)
    expect(JSON.parse(lines[13]!)).toMatchObject({
      type: 'workspace.connected',
      body: expect.stringContaining(`greet ${name} by name`),
    })
    expect(lines[14]).toContain(offer)
  },
)
