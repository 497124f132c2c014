/*
 * Runs the runner's handlers against temporary Core folders and, where a runner is needed, a
 * script that `addStandInRunner` puts there. `beforeEach` renews the Core, the collected log rows
 * and the handlers, so a test writes its record files first and then calls a channel by name. The
 * tasks that read records run in this process through `read`. What a refused decision must not do
 * is checked by two lists: the calls the runner saw and the rows the log got. The last test leaves
 * the handlers out and gives text straight to `parseConnectors`.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { addStandInRunner } from '../../../stand-ins/stand-in-runner.ts'
import type { Page } from '../../host/api.ts'
import type { CommandLogRow } from '../../shared/application/command-log.ts'
import type { App } from '../application/app.ts'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { parseConnectors } from './connectors.ts'
import { runnerHandlers } from './index.ts'
import { recordTasks } from './records.ts'

/**
 * No test gives a page with members, so a handler that came to depend on one would find it
 * undefined here.
 */
const page = {} as Page
let core: string
/**
 * The app below pushes to whatever array this variable holds at that moment, so `beforeEach` can
 * replace it without building the app by hand in each test.
 */
let rows: Partial<CommandLogRow>[]
let handlers: ReturnType<typeof runnerHandlers>

beforeEach(() => {
  core = temporaryFolder({ 'agents/registry.json': '{}' })
  rows = []
  // Holds just the three members the handlers need here. The cast hides that from the compiler, so
  // a handler that uses another member of the app fails only when the test runs.
  const app = {
    startup: { CORE_ROOT: core },
    appendCommandLog: (row: Partial<CommandLogRow>) => rows.push(row),
    registerOwnedChild: () => null,
  } as unknown as App
  // The two tasks have different results, and `never` fits both where the handlers expect them.
  // Being async, it turns an error thrown by a task into a rejected promise.
  const read = async (task: keyof typeof recordTasks, file: string, limit?: unknown) =>
    recordTasks[task](file, limit) as never
  // The second argument answers the folder it gets, so no temporary path is refused as a place to
  // run in.
  handlers = runnerHandlers(app, (folder) => folder, read)
})

it('tells nothing of a Core that is away', async () => {
  rmSync(join(core, 'agents'), { recursive: true })
  // The id and the decision are valid ones, so the refusal can come from nothing but the absent
  // Core.
  const answers = await Promise.all([
    handlers['kelvo:getRunnerRuns'](page, 0),
    handlers['kelvo:getRunnerApprovals'](page),
    handlers['kelvo:decideRunnerApproval'](page, 'mail', 'approve', 'seen'),
  ])
  const error = expect.stringContaining("isn't there at the moment")
  for (const answer of answers) expect(answer).toMatchObject({ ok: false, error })
})

/**
 * Text goes in as it is, which lets a test write a broken line; any other value becomes one line
 * of JSON. A last `''` gives the file its closing line break.
 */
const lines = (...values: unknown[]) =>
  values.map((value) => (typeof value === 'string' ? value : JSON.stringify(value))).join('\n')

describe('the runs', () => {
  // Three runs carry executed actions, but only the first raises an alarm. The second was resumed
  // from `run-1` and counts as approved, and in the third `armed` is the text "true", which
  // `readExecuted` takes as false.
  it('are counted by what they say, and alarm only for effects that no human approved', async () => {
    const fired = [{ type: 'pay', armed: true, executed: true }]
    writeFiles(core, {
      '.orrelin/runs/runs.jsonl': lines(
        { status: 'ok', executed: fired },
        { status: 'completed', resumedFrom: 'run-1', executed: fired },
        { status: 'completed', executed: [{ armed: 'true', executed: true }, null] },
        { status: 'queued', gates: 'money', executed: 'all' },
        '{"status":"he',
        'null',
        '7',
        '',
      ),
    })
    // The last line of the file comes first. An empty object matches any run, so the last three
    // entries check only that the runs are there, while the length of the array is checked too.
    const answer = await handlers['kelvo:getRunnerRuns'](page, 0)
    // The statuses add up to the total: 1 ok, 2 completed and 4 others, which are the queued run
    // and the three unreadable lines. `approved` and `unauthorized` cut across these, as the
    // approved run is also a completed one.
    expect(answer).toMatchObject({
      ok: true,
      runs: [
        { status: '', invalid: true, line: '7' },
        { line: 'null' },
        { line: '{"status":"he' },
        { status: 'queued', gates: ['money'], executed: [] },
        {},
        {},
        {},
      ],
      counts: { total: 7, ok: 1, completed: 2, approved: 1, other: 4, unauthorized: 1 },
    })
  })

  it.each([
    [undefined, 100],
    [600, 500],
    [-5, 1],
  ])('are read up to a limit: %s gives %i', async (limit, count) => {
    // One line more than the upper bound of 500, so a limit of 600 is stopped by the bound and not
    // by the end of the file. None of these runs is armed, so no older alarm is added behind the
    // newest.
    writeFiles(core, { '.orrelin/runs/runs.jsonl': '{"status":"ok"}\n'.repeat(501) })
    const { runs, counts } = await handlers['kelvo:getRunnerRuns'](page, limit)
    // The counts cover the runs that were answered, not the whole file.
    expect([runs.length, counts.total]).toEqual([count, count])
  })

  it('end an alarm after days, however many follow it', async () => {
    const executed = [{ armed: true, executed: true }]
    // Without `resumedFrom` an armed and executed action is unauthorized. `ts` is a Date that JSON
    // writes as an ISO text, which `Date.parse` reads back.
    const breach = (id: string, days: number) => ({
      id,
      ts: new Date(Date.now() - days * 86_400_000),
      executed,
    })
    const log = `${lines(breach('old', 8), breach('new', 1))}\n${'{"status":"ok"}\n'.repeat(5)}`
    writeFiles(core, { '.orrelin/runs/runs.jsonl': log })
    // With 5 the tail holds only the quiet runs, and `new` is added behind them. With 6 the tail
    // reaches `new` itself, which must not be listed again. Both give six runs, and `old` stays
    // out because eight days are past the limit of seven.
    for (const limit of [5, 6]) {
      const { runs, counts } = await handlers['kelvo:getRunnerRuns'](page, limit)
      expect([runs.length, runs.at(-1)?.id, counts.unauthorized]).toEqual([6, 'new', 1])
    }
  })
})

it('lists the approvals, the newest first, and hides nothing that is to be approved', async () => {
  writeFiles(core, {
    '.orrelin/approvals/old.v1.json': lines({
      status: 'pending',
      createdAt: '2026-01-01',
      gates: 'money',
      actions: [{ type: 'pay', gate: 'money', detail: { amount: 90 } }, 'odd'],
    }),
    '.orrelin/approvals/new.json': lines({
      id: 'new',
      status: 'approved',
      createdAt: '2026-01-02',
    }),
    '.orrelin/approvals/broken.json': '{"id":',
    '.orrelin/approvals/thanks.json': lines({ id: 'new', status: 'pending' }),
    '.orrelin/approvals/list.json': '[]',
    '.orrelin/approvals/notes.txt': '{}',
  })
  // Two of the six files remain. `old.v1` has no id of its own and takes it from the file name,
  // dots included. `thanks.json` is left out because its id says `new`, `broken.json` and
  // `list.json` because they hold no record, and `notes.txt` by its extension. The action that is
  // mere text is dropped, and a detail that is an object is told as JSON.
  expect(await handlers['kelvo:getRunnerApprovals'](page)).toMatchObject({
    pending: 1,
    approvals: [
      { id: 'new', actions: [] },
      {
        id: 'old.v1',
        gates: ['money'],
        actions: [
          { type: 'pay', gate: { gated: true, gateClass: 'money' }, detail: '{"amount":90}' },
        ],
      },
    ],
  })
})

describe('a decision', () => {
  // Most tests leave `revision` out, which the handler accepts: it then has nothing to compare the
  // record with.
  const decide = (id: unknown, decision: unknown, revision?: unknown) =>
    handlers['kelvo:decideRunnerApproval'](page, id, decision, revision)

  it('reaches the runner with its write lane set to nothing', async () => {
    const runner = addStandInRunner(core)
    // `writeFileSync` creates no folders, so `.orrelin/approvals` has to be there by now.
    writeFileSync(join(core, '.orrelin/approvals/mail.v2.json'), '{"status":"pending"}')
    // The app's own environment says `armed`, so the empty lane that the runner reports below
    // proves that the value was overridden and not merely absent.
    vi.stubEnv('ORRELIN_RUNNER_WRITE_LANE', 'armed')
    // Shows that the rest of the environment still reaches the runner, which may need such a token
    // for its work.
    vi.stubEnv('SHOP_TOKEN', 'needed')
    expect(await decide('mail.v2', 'approve')).toEqual({
      ok: true,
      decision: 'approve',
      id: 'mail.v2',
      exitStatus: 0,
      output: 'Recorded: approved. Dry run, nothing was sent.\n',
    })
    vi.unstubAllEnvs()
    expect(runner.calls()).toEqual([{ args: ['--approve', 'mail.v2'], lane: '', token: 'needed' }])
    // Both rows carry the same `runId`, by which the start and the end of one decision can be
    // matched.
    expect(rows).toMatchObject([
      { event: 'runner.decision.started', command: 'orrelin-runner --approve mail.v2' },
      { event: 'runner.decision.completed', exitStatus: 0, runId: rows[0]?.runId },
    ])
  })

  // The id also picks how the runner behaves. The first error is exactly 400 characters long: 380
  // times x, a space, the 11 of `SHOP_TOKEN=` and 8 of the mask, which is cut because masking
  // comes before shortening. The second run fails with exit status 0, since `run` goes by
  // `end.ok`, and as the runner wrote no error the fallback text is told.
  it.each([
    ['fails', 2, /^x{380} SHOP_TOKEN=\[redacte$/],
    ['floods', 0, /^decision failed$/],
  ])(
    'by a runner that %s is told as failed, and without half a secret',
    async (id, exitStatus, error) => {
      addStandInRunner(core)
      const answer = await decide(id, 'deny')
      expect(answer).toMatchObject({ ok: false, exitStatus, error: expect.stringMatching(error) })
      expect(answer.output?.length).toBeLessThanOrEqual(4000)
      expect(answer.output).not.toContain('abc')
      expect(rows.at(-1)).toMatchObject({ event: 'runner.decision.failed', exitStatus })
    },
  )

  // The id becomes an argument of the runner and part of a file name. One that starts with dashes
  // could be read as an option, and one with a slash could lead to another folder.
  it.each([
    ['--connectors', 'approve', 'invalid approval id'],
    ['a/b', 'approve', 'invalid approval id'],
    ['a'.repeat(201), 'approve', 'invalid approval id'],
    ['', 'approve', 'invalid approval id'],
    ['a', 'approved', 'invalid decision: approved'],
    ['a', undefined, 'invalid decision: (none)'],
  ])('about %j, %j starts nothing', async (id, decision, error) => {
    // The runner is there, so the empty list of calls shows a refusal and not a missing script.
    const runner = addStandInRunner(core)
    expect(await decide(id, decision)).toEqual({ ok: false, error })
    expect([runner.calls(), rows]).toEqual([[], []])
  })

  it('about a record that names another approval starts nothing', async () => {
    const runner = addStandInRunner(core)
    // The file is found by the id that was asked for, but its content names `transfer`. The
    // operator and the runner could then mean different things by one decision.
    writeFileSync(join(core, '.orrelin/approvals/thanks.json'), '{"id":"transfer"}')
    const error = 'thanks.json names another approval'
    expect(await decide('thanks', 'approve')).toEqual({ ok: false, error })
    expect([runner.calls(), rows]).toEqual([[], []])
  })

  it('counts for what the operator read, and for nothing that took its place', async () => {
    const runner = addStandInRunner(core)
    const file = join(core, '.orrelin/approvals/mail.json')
    // Only the recipient differs between the two versions; status and file name stay the same.
    const write = (to: string) => writeFileSync(file, JSON.stringify({ status: 'pending', to }))
    write('ada@example.test')
    const [read] = (await handlers['kelvo:getRunnerApprovals'](page)).approvals
    write('eve@example.test')
    expect(await decide('mail', 'approve', read?.revision)).toMatchObject({
      ok: false,
      error: expect.stringContaining('has changed'),
    })
    expect([runner.calls(), rows]).toEqual([[], []])
    // The same content gives a revision that fits again, although the file was written anew, so it
    // is the content that counts and not the time of writing.
    write('ada@example.test')
    expect(await decide('mail', 'approve', read?.revision)).toMatchObject({ ok: true })
    // A decision uses the revision up: the opposite one for the same record is refused afterwards.
    expect(await decide('mail', 'deny', read?.revision)).toMatchObject({
      ok: false,
      error: expect.stringContaining('decided already'),
    })
  })

  it('in a Core without a runner is refused in a sentence', async () => {
    // This is the sentence that `find` throws, passed on unchanged. That no row is logged shows
    // that the runner is looked for before a start is recorded.
    const error = 'This Core has no automation runner: scripts/orrelin-runner.js is missing'
    expect(await decide('a', 'deny')).toEqual({ ok: false, error })
    expect(rows).toEqual([])
  })
})

describe('the connectors', () => {
  it('leave a row in the log only when the runner begins to work', async () => {
    const runner = addStandInRunner(core)
    const ask = () => handlers['kelvo:getRunnerConnectors'](page)
    // Two questions at the same time share one run of the runner, as the single call below shows.
    const [answer] = await Promise.all([ask(), ask()])
    expect(answer).toMatchObject({ ok: true, connectors: [{ id: 'billing' }, { id: 'clinic' }] })
    expect(runner.calls()).toMatchObject([{ args: ['--connectors'], lane: '' }])

    const askAnew = async () => {
      // An answer is shared until the next turn of the event loop.
      await new Promise((resolve) => setTimeout(resolve, 1))
      return (await ask()).ok
    }
    expect(await askAnew()).toBe(true)
    expect(runner.calls()).toHaveLength(2)
    // The second run succeeded like the first, so it left no row of its own.
    expect(rows).toHaveLength(1)
    vi.stubEnv('STAND_IN_RUNNER', 'fails')
    expect(await askAnew()).toBe(false)
    vi.unstubAllEnvs()
    expect(await askAnew()).toBe(true)
    // Four runs have left two rows. The second was added by the failure and the recovery after it,
    // not by repeated success.
    expect(rows.map(({ event }) => event)).toEqual(['runner.connectors', 'runner.connectors'])
  })

  it('are read by the promised words, not by the marks around them', () => {
    // `monkey:absent` ends in the text `key:absent` but must not count as the key's state. The
    // first word after the mark is the id, even when it looks like a state, and it also serves as
    // the label when no other text follows.
    const output = [
      '✔ billing   monkey:absent key:present phi_plane:false  Shop billing ',
      '✖ clinic key:absent phi_plane:true',
      '✖ key:absent',
      '— key:present phi_plane:false x',
      'Write lane: ARMED',
      'write lane:disarmed',
      'Write lane: armed and ready',
    ]
    // The lines are joined by Windows line ends, and no expected label keeps a carriage return or
    // the space that ended `Shop billing`.
    expect(parseConnectors(output.join('\r\n'))).toEqual({
      connectors: [
        { id: 'billing', label: 'Shop billing', keyPresent: true, phiPlane: false },
        { id: 'clinic', label: 'clinic', keyPresent: false, phiPlane: true },
        { id: 'key:absent', label: 'key:absent', keyPresent: false, phiPlane: false },
        { id: 'key:present', label: 'x', keyPresent: true, phiPlane: false },
      ],
      writeLane: { armed: true },
    })
  })
})
