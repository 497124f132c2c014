import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ChatBackend } from '../src/shared/conversations/limits.ts'

/** What a stand-in does, one after the other. It ends with code 0 after the last. */
export type Step =
  /** A line of output: records as JSON, texts as they are. */
  | { print: unknown }
  /** Output without a line break. A Buffer may end within a character. */
  | { write: string | Buffer }
  | { complain: string }
  | { wait: number }
  /** Waits until there is a file of that name beside the program. */
  | { await: string }
  /** Ignores being told to end, from its start on. */
  | { deaf: true }
  | { hang: true }
  /** In a terminal: waits for a line of the operator. */
  | { hear: true }
  /** In a terminal: starts a subagent of that name, and tells of itself as `claude` does. */
  | { delegate: string }
  /** Reports its work as done, the way that its brief asks for. */
  | { report: { title: string; body: string; files?: string[] } }
  | { exit: number }

export interface AgentCall {
  pid: number
  args: string[]
  input: string
  cwd: string
  env: Record<string, string>
}

/**
 * Programs that speak like the coding agents and do what a test tells them. The app finds them
 * through `environment`; one that was given no part isn't installed.
 */
export function createStandInAgents() {
  const folder = mkdtempSync(join(tmpdir(), 'orrelin-agents-'))
  const file = (backend: ChatBackend, ending = '') => join(folder, `${backend}${ending}`)
  return {
    folder,
    environment: {
      ORRELIN_CLAUDE_BIN: file('claude'),
      ORRELIN_CODEX_BIN: file('codex'),
      ORRELIN_KIMI_BIN: file('kimi'),
    },
    /** The first call plays the first part, and so on; the last part is played again and again. */
    play(backend: ChatBackend, ...parts: Step[][]): void {
      rmSync(file(backend, '.calls'), { force: true })
      writeFileSync(file(backend, '.json'), JSON.stringify(parts))
      writeFileSync(file(backend), PROGRAM)
      chmodSync(file(backend), 0o755)
    },
    uninstall: (backend: ChatBackend) => rmSync(file(backend), { force: true }),
    /** Signs a program out, until its `auth login` is run. */
    signOut: (backend: ChatBackend) => writeFileSync(file(backend, '.signed-out'), ''),
    /** Every start of a program since `play` gave it its parts. */
    calls(backend: ChatBackend): AgentCall[] {
      const log = file(backend, '.calls')
      if (!existsSync(log)) return []
      const lines = readFileSync(log, 'utf8').trim().split('\n')
      return lines.map((line) => JSON.parse(line))
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  }
}

export type StandInAgents = ReturnType<typeof createStandInAgents>

const PROGRAM = `#!/usr/bin/env node
const { text } = require('node:stream/consumers')
const { randomUUID } = require('node:crypto')
const { join } = require('node:path')
const {
  appendFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync, writeSync,
} = require('node:fs')
const args = process.argv.slice(2)
const signedOut = __filename + '.signed-out'
if (args[0] === '--version') {
  console.log('2.1.0 (stand-in)')
  process.exit()
}
if (args[0] === 'auth') {
  if (args[1] === 'login') rmSync(signedOut, { force: true })
  const loggedIn = !existsSync(signedOut)
  console.log(JSON.stringify({ loggedIn, ...(loggedIn && { email: 'ada@studio.example' }) }))
  process.exit(loggedIn ? 0 : 1)
}
function say(stream, text) {
  for (let bytes = Buffer.from(text); bytes.length > 0; ) {
    try {
      bytes = bytes.subarray(writeSync(stream, bytes))
    } catch (error) {
      if (error.code !== 'EAGAIN') process.exit(1)
    }
  }
}
const steps = {
  print(line) {
    const isStep = line.type && line.type !== 'result'
    if (isStep && args[args.indexOf('--output-format') + 1] === 'json') return
    say(1, (typeof line === 'string' ? line : JSON.stringify(line)) + '\\n')
  },
  write: (output) => say(1, output.type === 'Buffer' ? output.data : output),
  complain: (text) => say(2, text),
  wait: (milliseconds) => new Promise((resolve) => setTimeout(resolve, milliseconds)),
  async await(name) {
    while (!existsSync(join(__dirname, name))) await steps.wait(20)
  },
  deaf: () => {},
  hang: () => new Promise(() => setInterval(() => {}, 1000)),
  async hear() {
    await new Promise((resolve) => process.stdin.resume().once('data', resolve))
    process.stdin.pause()
  },
  delegate(description) {
    const { pid, env } = process
    const sessionId = randomUUID()
    const folder = env.HOME + '/.claude/'
    const record = folder + 'sessions/' + pid + '.json'
    const tell = (row) => {
      const common = { sessionId, timestamp: new Date(), cwd: process.cwd(), entrypoint: 'cli' }
      const line = JSON.stringify({ ...common, ...row })
      appendFileSync(folder + 'projects/shop/' + sessionId + '.jsonl', line + '\\n')
    }
    for (const part of ['sessions', 'projects/shop']) mkdirSync(folder + part, { recursive: true })
    writeFileSync(record, JSON.stringify({ pid, sessionId, entrypoint: 'cli' }))
    const agent = { type: 'tool_use', name: 'Agent', id: randomUUID(), input: { description } }
    tell({ type: 'assistant', message: { content: [agent] } })
    process.on('SIGHUP', () => {
      tell({ type: 'last-prompt' })
      rmSync(record)
      process.exit(129)
    })
  },
  report(fields) {
    const row = JSON.parse(args.join('\\n').split('\\n').find((line) => line.startsWith('{"ts"')))
    const line = JSON.stringify({ ...row, ts: new Date().toISOString(), ...fields })
    appendFileSync('.orrelin/notifications/feed.jsonl', line + '\\n')
  },
  exit: (code) => process.exit(code),
}
async function play() {
  const { pid, env } = process
  const input = process.stdin.isTTY ? '' : await text(process.stdin)
  const log = __filename + '.calls'
  const count = existsSync(log) ? readFileSync(log, 'utf8').split('\\n').length - 1 : 0
  const parts = JSON.parse(readFileSync(__filename + '.json', 'utf8'))
  const part = parts[Math.min(count, parts.length - 1)]
  if (part.some((step) => step.deaf)) process.on('SIGTERM', () => {})
  appendFileSync(log, JSON.stringify({ pid, args, input, cwd: process.cwd(), env }) + '\\n')
  for (const step of part) {
    for (const [name, value] of Object.entries(step)) await steps[name](value)
  }
}
play()
`

/** `claude` types its reply word by word, then says it whole, twice. */
export function claudeReply(
  text: string,
  { sessionId = 'a5f0c3d2-0000-4000-8000-000000000001', pauseMs = 0, piece = /\S*\s*/g } = {},
): Step[] {
  const words = text.match(piece)!.filter(Boolean)
  return [
    { print: { type: 'system', subtype: 'init', model: 'claude-stand-in', session_id: sessionId } },
    { print: { type: 'system', subtype: 'status', status: 'requesting', session_id: sessionId } },
    ...words.flatMap((word): Step[] => [
      ...(pauseMs > 0 ? [{ wait: pauseMs }] : []),
      {
        print: {
          type: 'stream_event',
          event: { type: 'content_block_delta', delta: { type: 'text_delta', text: word } },
        },
      },
    ]),
    {
      print: {
        type: 'assistant',
        message: { role: 'assistant', content: [{ type: 'text', text }] },
      },
    },
    { print: { type: 'rate_limit_event', rate_limit_info: { status: 'allowed' } } },
    claudeResult(text, { session_id: sessionId, terminal_reason: 'completed' }),
  ]
}

/** In a terminal, `claude` takes in what is typed between two lines. */
export function claudePrompt(text: string): Step[] {
  const line = '─'.repeat(40)
  return [text, line, '❯ ', line].map((print) => ({ print }))
}

/** `claude` tells what kept it from its service as if it were a reply, then as the result. */
export function claudeProblem(text: string, fields: Record<string, unknown> = {}): Step[] {
  const content = [{ type: 'text', text }]
  const message = { role: 'assistant', model: '<synthetic>', content }
  return [
    { print: { type: 'assistant', is_api_error_message: true, message } },
    claudeResult(text, { is_error: true, terminal_reason: 'api_error', ...fields }),
    { exit: 1 },
  ]
}

/** The outcome: all that is printed with `--output-format json`. */
export function claudeResult(result: string, fields: Record<string, unknown> = {}): Step {
  const common = { type: 'result', subtype: 'success', is_error: false, duration_ms: 1200 }
  return { print: { ...common, result, ...fields } }
}

/** `codex` says each message whole. */
export function codexReply(text: string): Step[] {
  const item = { id: 'item_1', type: 'agent_message' }
  return [
    { print: { type: 'thread.started', thread_id: 'codex-thread' } },
    { print: { type: 'turn.started' } },
    { print: { type: 'item.completed', item: { ...item, text } } },
    { print: { type: 'turn.completed' } },
  ]
}

export function kimiReply(text: string): Step[] {
  return [
    { print: { role: 'assistant', content: [{ type: 'text', text }] } },
    { print: { role: 'meta', type: 'session.resume_hint', session_id: 'kimi-session' } },
  ]
}
