/*
 * Checks how transcripts of coding agents become subagents, batches and a census of sessions. The
 * first tests feed made-up lines straight to the parser; the later ones write whole transcripts
 * below a temporary home and let the census find them. All times are minutes from one shared
 * start, so that order, pauses and ages can be read off the numbers.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createAgentCensus } from './agent-census.ts'
import { currentBatch, parseChildren } from './subagents.ts'

const MINUTE = 60_000
/**
 * Thirty minutes ago, so minute 30 is about now and minute -16 is 46 minutes ago.
 */
const start = Date.now() - 30 * MINUTE
/** Minutes after the start, as a transcript has it. */
const at = (minutes: number) => new Date(start + minutes * MINUTE).toISOString()

/**
 * The `id` of the tool use is what `answered` refers to, and it becomes the id of the parsed
 * subagent.
 */
const spawned = (id: string, minutes: number, input = {}) =>
  JSON.stringify({
    type: 'assistant',
    timestamp: at(minutes),
    message: { content: [{ type: 'tool_use', name: 'Agent', id, input }] },
  })
const answered = (id: string, minutes: number, content: unknown) =>
  JSON.stringify({
    type: 'user',
    timestamp: at(minutes),
    message: { content: [{ type: 'tool_result', tool_use_id: id, content }] },
  })
/**
 * A notice names the agent by its own id, not by the tool use. The two are linked only through the
 * `agentId` in the answer to the launch.
 */
const noticed = (agent: string, minutes: number, rest: string) =>
  JSON.stringify({
    type: 'user',
    timestamp: at(minutes),
    message: {
      content: `<task-notification><task-id>${agent}</task-id>${rest}</task-notification>`,
    },
  })

test('subagents are told apart by how they were started and how they ended', () => {
  const launched = 'Async agent launched. agentId: abc_123-x'
  // The cut first line is skipped. An error counts as failure near the start of an answer, as in
  // `write`, but not after 200 other characters, as in `late`. `someone` matches no launch, and
  // the second answer to `read` changes nothing: its end stays at minute 1.
  const lines = [
    '{"cut',
    spawned('read', 0, { description: 'Read it', subagent_type: 'explorer', model: 'small' }),
    spawned('write', 0),
    spawned('late', 0),
    spawned('behind', 0),
    spawned('lost', 0),
    answered('read', 1, [{ type: 'text', text: 'all\n  fine' }]),
    answered('write', 1, 'An ERROR came up'),
    answered('late', 1, `${'.'.repeat(200)} error`),
    answered('behind', 1, launched),
    answered('lost', 1, 'Async agent launched without a name'),
    noticed('someone', 2, '<status>completed</status>'),
    noticed(
      'abc_123-x',
      2,
      '<status>cancelled</status><result>so\nfar</result><subagent_tokens>12345</subagent_tokens>',
    ),
    answered('read', 9, 'again'),
  ]
  // What a subagent gets when its input gives no description, type or model.
  const child = { name: 'subagent', agentType: 'general-purpose', model: null, startedAt: start }
  const plain = { ...child, background: false, tokens: null, endedAt: start + MINUTE }
  // `behind` ends with its notice at minute 2, not with the launch answer at minute 1. `lost` gave
  // no agent id that a notice could refer to, so its answer is taken for its end.
  expect(parseChildren(lines)).toEqual([
    {
      ...plain,
      id: 'read',
      name: 'Read it',
      agentType: 'explorer',
      model: 'small',
      status: 'finished',
      resultTail: 'all fine',
    },
    { ...plain, id: 'write', status: 'failed', resultTail: 'An ERROR came up' },
    { ...plain, id: 'late', status: 'finished', resultTail: `${'.'.repeat(200)} error` },
    {
      ...child,
      id: 'behind',
      background: true,
      status: 'failed',
      endedAt: start + 2 * MINUTE,
      tokens: 12345,
      resultTail: 'so far',
    },
    { ...plain, id: 'lost', status: 'finished', resultTail: expect.stringContaining('launched') },
  ])
})

test('one line may tell of several subagents, and one notice of all that were stopped', () => {
  // The id is followed by more text on its line, so it has to end at the space.
  const launched = (agent: string) =>
    `Async agent launched successfully.\nagentId: ${agent} (internal ID - do not mention to user.)`
  const ids = ['agent-1', 'agent-2', 'agent-3', 'agent-4']
  const notice = (names: string[], rest: string) =>
    `<task-notification>\n${names.map((id) => `<task-id>${id}</task-id>\n`).join('')}${rest}\n</task-notification>`
  // Three notices share one message. The last names two agents, and its status has to reach both.
  const content = [
    notice(['agent-1'], '<status>completed</status>\n<result>fine</result>'),
    notice(['agent-2'], '<status>completed</status>\n<result>late</result>'),
    notice(['agent-3', 'agent-4'], '<status>stopped</status>'),
  ].join('\n')
  const children = parseChildren([
    ...ids.flatMap((id) => [spawned(id, 0), answered(id, 0, launched(id))]),
    JSON.stringify({ type: 'user', timestamp: at(2), message: { content } }),
  ])
  expect(children.map(({ status, resultTail }) => [status, resultTail])).toEqual([
    ['finished', 'fine'],
    ['finished', 'late'],
    ['failed', null],
    ['failed', null],
  ])
})

// The first subagent ends at minute 1. A start at 1.75 is 45 s later and joins its batch; one at
// 1.8 is 48 s later and opens a new batch, with the first counted as prior. While the first has no
// end, even 19 more minutes make no pause.
test.each([
  ['soon after the last one ended', [answered('a', 1, 'ok')], 1.75, ['a', 'b'], 0],
  ['after a pause', [answered('a', 1, 'ok')], 1.8, ['b'], 1],
  ['while another still runs', [], 20, ['a', 'b'], 0],
])('a subagent that starts %s', (_when, between, minutes, current, prior) => {
  const batch = currentBatch(parseChildren([spawned('a', 0), ...between, spawned('b', minutes)]))
  expect([batch.current.map(({ id }) => id), batch.prior]).toEqual([current, prior])
})

let home: string
beforeEach(() => {
  home = temporaryFolder()
})

interface Transcript {
  cwd: string
  /** Minutes after the start. */
  from: number
  /**
   * Minutes after the start at which the file was last modified.
   */
  to: number
  lines?: string[]
}

function write(name: string, { cwd, from, to, lines = [] }: Transcript): void {
  // The folder is named after the working directory with dashes for slashes: `/shop` becomes
  // `-shop`.
  const file = join('.claude/projects', cwd.replaceAll('/', '-'), `${name}.jsonl`)
  const first = JSON.stringify({ type: 'user', timestamp: at(from), cwd })
  writeFiles(home, { [file]: [first, ...lines, ''].join('\n') })
  // The census goes by the file's modification time, which would otherwise be the moment of this
  // write.
  const modified = new Date(start + to * MINUTE)
  utimesSync(join(home, file), modified, modified)
}

test('agents that keep their session to themselves are found by folder and start', () => {
  const said = JSON.stringify({
    type: 'assistant',
    message: { model: 'large', content: [{ type: 'text', text: 'Nearly\n done' }] },
  })
  // Two sessions that follow each other in one terminal: the later one's subagent is shown, the
  // earlier one's only counted.
  write('first-run', { cwd: '/shop', from: 0, to: 4, lines: [spawned('old', 1)] })
  write('second-run', { cwd: '/shop', from: 5, to: 30, lines: [spawned('new', 6)] })
  write('before-the-terminal', { cwd: '/shop', from: -3, to: 20 })
  write('outside', { cwd: join(home, 'notes'), from: 0, to: 30, lines: [said] })
  // Silent for 46 minutes: recent enough for the census to read, but expected to be left out of
  // the adopted sessions.
  write('long-quiet', { cwd: '/elsewhere', from: -60, to: -16 })
  // Bytes that are no JSON, a record without a message and a bare number: none of them may make
  // the reading fail.
  write('binary', { cwd: '/shop', from: 9, to: 1, lines: ['\0\xff{', '{"type":"assistant"}', '7'] })

  const collect = createAgentCensus(home, '/no/sockets')
  // The slash at the end of `/shop/` must not keep the terminal from its transcripts. `shell`
  // isn't among the untold, so it gets none, although its folder and start would fit.
  const census = collect(
    [
      { id: 'terminal', cwd: '/shop/', startedAt: at(0) },
      { id: 'second', cwd: '/shop', startedAt: at(-9) },
      { id: 'unknown', cwd: '', startedAt: '' },
      { id: 'shell', cwd: '/shop', startedAt: at(0) },
    ],
    { runs: [], untold: ['terminal', 'second', 'unknown'] },
  )
  // A terminal without folder and start has no entry at all, while the others without subagents
  // have an empty list.
  expect(census.children).toEqual({
    terminal: [expect.objectContaining({ id: 'new' })],
    second: [],
    shell: [],
  })
  expect(census.prior).toEqual({ terminal: 1 })
  expect(census.adopted).toEqual([
    {
      sessionId: 'outside',
      name: null,
      cwd: join(home, 'notes'),
      repo: '~/notes',
      model: 'large',
      busy: true,
      startedAtMs: start,
      lastActivityMs: start + 30 * MINUTE,
      tail: 'Nearly done',
      children: [],
      priorChildren: 0,
    },
  ])
})

test('of agents that tell their session, each terminal has its own, whoever started first', () => {
  const run = (sessionId: string, terminal: string | null, endedMinute?: number) => ({
    ...{ sessionId, terminal, pid: 1 },
    endedAt: endedMinute === undefined ? null : start + endedMinute * MINUTE,
  })
  // All of these have the same folder and times, so only the runs below can tell whose they are.
  for (const name of ['first', 'second', 'cleared', 'outside', 'left', 'ended', 'taken-up']) {
    write(name, { cwd: '/shop', from: 0, to: 30, lines: [spawned(`of-${name}`, 1)] })
  }
  // A single question by `sdk-cli`, which must not show up as an adopted session.
  const question = JSON.stringify({ type: 'user', entrypoint: 'sdk-cli', cwd: '/shop' })
  write('chat', { cwd: '/shop', from: 0, to: 30, lines: [question] })

  const sessions = ['a', 'b', 'shell'].map((id) => ({ id, cwd: '/shop', startedAt: at(0) }))
  // Terminal `closed` is no longer among the sessions. `ended` stopped at minute 30, when its
  // transcript was last written, but `taken-up` stopped at 29 and was written to afterwards, so
  // somebody must have gone on with it.
  const census = createAgentCensus(home, '/no/sockets')(sessions, {
    runs: [
      run('second', 'a'),
      run('cleared', 'a', 30),
      run('first', 'b'),
      run('outside', null),
      run('left', null, 30),
      run('ended', 'closed', 30),
      run('taken-up', 'closed', 29),
    ],
    untold: [],
  })
  expect(census.children).toEqual({
    a: [expect.objectContaining({ id: 'of-second' })],
    b: [expect.objectContaining({ id: 'of-first' })],
    shell: [],
  })
  // The one subagent of `cleared`, the session that ran in this terminal before `second`.
  expect(census.prior).toEqual({ a: 1 })
  const adopted = census.adopted.map(
    ({ sessionId, busy, children }) => [sessionId, busy, children.length] as const,
  )
  expect(adopted.sort()).toEqual([
    ['left', false, 0],
    ['outside', true, 1],
    ['taken-up', true, 1],
  ])
})

test('only sockets of running processes count', async () => {
  // Its process id is known to have been in use and, after the exit, no longer belongs to it.
  const ended = spawn('true')
  await once(ended, 'exit')
  // The two names with this process's own id count, with or without the ending. The ended process
  // doesn't, nor does 0, nor `x`, which is no number.
  for (const name of [`${process.pid}.sock`, process.pid, `${ended.pid}.sock`, '0', 'x.sock']) {
    writeFileSync(join(home, String(name)), '')
  }
  expect(createAgentCensus(home, home)([], { runs: [], untold: [] }).socks).toBe(2)
})
