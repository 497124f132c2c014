/*
 * Puts the real app under strain and checks that it still answers: odd arguments to the members of
 * window.kelvoOS, damaged files in its own folder, and named pipes in place of files. Each test
 * starts an app of its own and stops it in a finally block, so a failed check leaves no process
 * running. The calls are made inside the page through evaluate, whose function can't see the
 * test's variables; that is why APART is handed over as an argument and the results come back as
 * plain arrays.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { launchApp, startRealApp } from '../stand-ins/real-app.ts'

/** Channels that aren't tried: they end the app, wait for the operator, or open windows without end. */
const APART = ['relaunchApp', 'openFolderDialog', 'locateWorkspace', 'chooseCoreRoot', 'openWindow']
const NO_AGENTS = {
  ORRELIN_CLAUDE_BIN: '/none/claude',
  ORRELIN_CODEX_BIN: '/none/codex',
  ORRELIN_KIMI_BIN: '/none/kimi',
}

test('whatever a page sends to whichever channel is answered, and never by a blunder', async () => {
  const app = await startRealApp('pipe', NO_AGENTS)
  let log = ''
  // The stream exists because the app was started with 'pipe'. A blunder that is merely logged,
  // and never reaches the page, is caught through it.
  app.process.stderr!.on('data', (chunk) => {
    log += chunk
  })
  try {
    const answers = await app.page.evaluate(async (apart) => {
      // A capital must follow "on" for a name to be left out: onExit would be dropped, onboarding
      // would stay.
      const members = Object.entries(window.kelvoOS).filter(
        ([name]) => !/^on[A-Z]/.test(name) && !apart.includes(name),
      ) as [string, (...args: unknown[]) => unknown][]
      // JSON.parse makes __proto__ an ordinary own key. Written as an object literal it would set
      // the prototype instead, and the key would not be there to send.
      const keys = ['{"__proto__":{"x":1}}', '{"constructor":{"prototype":{"x":1}}}']
      const values = [
        ...[null, -1, true, '', 'x', '\0', '\ud800', '__proto__', [], [null], [[['x']]], {}],
        ...keys.map((text) => JSON.parse(text)),
        { toString: 'x', valueOf: 1, length: 1e9 },
      ]
      const answers: string[] = []
      for (const value of values) {
        // The calls for one value run side by side, and the next value waits until they have
        // settled.
        const calls = members.flatMap(([name, member]) =>
          [[value], ['x', value], [value, value, value, value]].map(async (args) => {
            // A rejection becomes an answer to be judged below. A member that throws before it
            // returns a promise rejects the batch and fails the test.
            const answer = await Promise.resolve(member(...args)).catch((error) => error)
            const { message, error } = (answer ?? {}) as Record<string, unknown>
            answers.push(`${name}(${JSON.stringify(args)}): ${message ?? error}`)
          }),
        )
        await Promise.all(calls)
      }
      await window.kelvoOS.listWorkspaces()
      return answers
    }, APART)
    // Guards against passing on an empty list. The 15 values in 3 argument forms give 45 answers a
    // member, so 23 members (1035) are enough and 22 (990) are not.
    expect(answers.length).toBeGreaterThan(1000)
    const blunder =
      /Cannot (?:read|set|convert|destructure|mix)|is not (?:a function|iterable|defined)|Unexpected failure|TypeError|RangeError/
    const lines = [...new Set(answers), ...log.split('\n')]
    expect(lines.filter((line) => blunder.test(line))).toEqual([])
  } finally {
    await app.stop()
  }
})

test('an app whose own files are all damaged starts, and works', async () => {
  const folder = temporaryFolder({
    'consent.json': '[]',
    'onboarding-state.json': '{"answers": 1, "step": {}}',
    'update-settings.json': '',
    'workspaces.json': '{"version": 1, "workspaces": [null, {"id": "a"',
    'grid/folder-policy.json': '{"folders": []}',
    'tasks/orrelin-tasks.json': '{"tasks": "all"}',
    'page-state/0123': 'no key',
    'terminal-snapshots/a.json': 'null',
    'running-programs/0': '',
    '.env': '=\0\n"',
  })
  const core = temporaryFolder({ 'agents/registry.json': '{"agents": 1}' })
  const app = await launchApp(core, folder, 'inherit', NO_AGENTS)
  try {
    // The damaged consent.json must count as no consent, so the app is expected to ask again
    // before anything else can be done.
    await app.page.getByRole('checkbox').check()
    await app.page.getByRole('button', { name: 'Continue to Orrelin OS' }).click()
    const done = await app.page.evaluate(async (project) => {
      const { kelvoOS } = window
      await kelvoOS.addWorkspace(project)
      await kelvoOS.getSnapshot()
      const added = await kelvoOS.taskAdd(undefined, { title: 'x' })
      const policy = await kelvoOS.setFolderPolicy(project, { cloud: true })
      return [added.ok, policy.ok]
    }, temporaryFolder())
    expect(done).toEqual([true, true])
  } finally {
    await app.stop()
  }
})

test.skipIf(process.platform === 'win32')(
  'named pipes in place of files stop nothing',
  async () => {
    const home = temporaryFolder({
      '.orrelin-mail/threads.jsonl': '',
      '.orrelin-mail/state.json': '',
      '.claude/projects/a/a.jsonl': '',
      '.codex/sessions/a.jsonl': '',
      'tasks/orrelin-tasks.json': '',
      'grid/folder-policy.json': '',
    })
    const core = createFixtureCore(join(home, 'core'))
    // The list is read after the core has been created inside home, so the core's files are
    // replaced as well. Paths with .git or registry.json in them stay real files.
    const files = readdirSync(home, { recursive: true, withFileTypes: true })
      .filter(
        (entry) =>
          entry.isFile() && !/\.git|registry\.json/.test(join(entry.parentPath, entry.name)),
      )
      .map((entry) => join(entry.parentPath, entry.name))
    // mkfifo refuses a path that exists, so the files have to go first.
    for (const file of files) rmSync(file)
    execFileSync('mkfifo', files)

    const app = await launchApp(core, home, 'inherit', NO_AGENTS)
    try {
      const waiting = await app.page.evaluate(async (apart) => {
        const waiting = new Set<string>()
        const calls = Object.entries(window.kelvoOS)
          .filter(([name]) => !/^on[A-Z]/.test(name) && !apart.includes(name))
          .map(async ([name, member]) => {
            waiting.add(name)
            await Promise.resolve((member as () => unknown)()).catch(() => {})
            waiting.delete(name)
          })
        // Opening a pipe that nobody writes to can block without end. The race ends after a
        // minute, and the names still in the set tell which calls hang.
        await Promise.race([Promise.all(calls), new Promise((late) => setTimeout(late, 60_000))])
        await window.kelvoOS.listWorkspaces()
        return [...waiting]
      }, APART)
      expect(waiting).toEqual([])
    } finally {
      await app.stop()
    }
  },
)
