/*
 * Measures what the app adds to a conversation whose agents play scripted replies: the delay of
 * the first word, the smoothness of the page while a long reply streams in, and the programs and
 * memory left after many turns. Two apps run one after the other, the first with a slow login
 * shell, the second for the stream and then the leaks in one chat room. Both use the same agents,
 * which are therefore removed last. Each measurement sets its script with `play` before it sends
 * messages through `converse`.
 */
import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { isRunning } from '../src/main/application/test-process.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'
import {
  claudeReply,
  claudeResult,
  codexReply,
  createStandInAgents,
  type StandInAgents,
  type Step,
} from '../stand-ins/stand-in-agents.ts'
import { enterChatRoom, watchFirstWords, watchFrames } from './chat-room.ts'
import { type Figure, heapMegabytes, quantile } from './figure.ts'
import { createHeapProbe } from './main-heap.ts'

const MESSAGES = 20
const TURNS = 30

/** The app's own part of a conversation, with agents that answer at once. */
export async function run(): Promise<Figure[]> {
  const agents = createStandInAgents()
  const heap = createHeapProbe(agents.folder)
  // The first app gets this one path and the slow shell, while the second gets the agents' whole
  // environment.
  const { ORRELIN_CLAUDE_BIN } = agents.environment
  // With each message, the app asks the login shell for the other agents' programs.
  const SHELL = writeSlowShell(agents.folder)
  try {
    return [
      await inChatRoom({ ORRELIN_CLAUDE_BIN, SHELL }, (composer) =>
        measureFirstWord(composer, agents),
      ),
      ...(await inChatRoom(
        { ...agents.environment, ...heap.environment },
        async (composer, app) => [
          ...(await measureStream(composer, agents)),
          ...(await measureLeaks(composer, agents, () => heap.megabytes(app.process.pid!))),
        ],
      )),
    ]
  } finally {
    agents.remove()
  }
}

async function inChatRoom<Result>(
  environment: NodeJS.ProcessEnv,
  measure: (composer: Locator, app: RealApp) => Promise<Result>,
): Promise<Result> {
  const app = await startRealApp('inherit', environment)
  try {
    // The `await` matters: without it, `finally` would stop the app while the measurement still
    // runs.
    return await measure(await enterChatRoom(app.page), app)
  } finally {
    await app.stop()
  }
}

function writeSlowShell(folder: string): string {
  const shell = join(folder, 'slow-shell')
  // Sleeps for a second and then becomes the real shell with the same arguments. A first word that
  // had to wait for it would miss the limit of 100 ms by far.
  writeFileSync(shell, '#!/bin/sh\nsleep 1\nexec /bin/sh "$@"\n', { mode: 0o755 })
  return shell
}

async function measureFirstWord(composer: Locator, agents: StandInAgents): Promise<Figure> {
  agents.play('claude', claudeReply('Good morning.'))
  await converse(composer)
  // The message before this one shows with which arguments the app starts the program, so the runs
  // by hand can use the same. It has ended before the watch for first words begins.
  const [call] = agents.calls('claude')
  const inApp = await watchFirstWords(composer.page(), 'morning')
  const byHand: number[] = []
  // Runs by hand and in the app take turns, so that a busy spell of the machine slows both.
  for (let message = 0; message < MESSAGES; message += 1) {
    byHand.push(await firstWordByHand(agents.environment.ORRELIN_CLAUDE_BIN, call!.args))
    await converse(composer)
  }
  // With 20 runs by hand, the 95th percentile is the slowest, for floor(20 × 0.95) is 19, the last
  // index. If the app takes 180 ms and the program 120, the figure is 60; below zero it counts as
  // zero.
  return {
    name: 'Enter to the first painted word beyond the program run by hand, with a slow login shell',
    value: Math.max(0, quantile(await inApp.jsonValue(), 0.95) - quantile(byHand, 0.95)),
    unit: 'ms',
    limit: 100,
  }
}

async function firstWordByHand(program: string, args: string[]): Promise<number> {
  const started = performance.now()
  const child = spawn(program, args, { stdio: ['pipe', 'pipe', 'inherit'] })
  // Listens before anything is awaited, since the program may have closed by the time its first
  // word is handled.
  const ended = new Promise((resolve) => child.once('close', resolve))
  child.stdin.end('Hello')
  const firstWord = await new Promise<number>((resolve) => {
    // Output is gathered because a chunk may end in the middle of `text_delta`. Later chunks
    // resolve again, which has no effect.
    let output = ''
    child.stdout.on('data', (chunk) => {
      output += chunk
      if (output.includes('text_delta')) resolve(performance.now() - started)
    })
  })
  // Lets the program end first, so that it doesn't slow the message that follows.
  await ended
  return firstWord
}

/** Sends a message, and waits until its reply has ended or, if asked to, is stopped. */
async function converse(composer: Locator, stopAtFirstWord = false): Promise<void> {
  const page = composer.page()
  await composer.fill('Hello')
  await composer.press('Enter')
  // The text sought here must match the start of the scripted reply, as it does in `takeTurns`.
  // Waiting for it makes sure that the stop falls in the middle of a reply.
  if (stopAtFirstWord) {
    await page
      .locator('[aria-busy="true"]')
      .getByText(/^A reply/)
      .first()
      .waitFor()
    await page.getByRole('button', { name: 'Stop' }).click()
  }
  await page.getByRole('button', { name: 'Send' }).waitFor()
}

const STREAM_LENGTH = 50_000
const STREAM_MS = 5000
/** As fast as people type. */
const KEY_PAUSE_MS = 80

/** A long reply with tables and code, while the operator writes the next message. */
async function measureStream(composer: Locator, agents: StandInAgents): Promise<Figure[]> {
  const part = [
    '## Plan\n\nRunway is **nine months** at `today`.\n\n- first the kiln\n- then the class\n',
    `| Month | Seats | Revenue |\n|---|---|---|\n${'| March | 12 | 1,240 |\n'.repeat(30)}`,
    `\`\`\`ts\n${'const total = rows.reduce((sum, row) => sum + row.amount, 0)\n'.repeat(20)}\`\`\`\n\n`,
  ].join('\n')
  // `repeat` drops the fraction, and the added one makes up for it. A part of 2,000 characters
  // would be repeated 26 times and cut to 50,000.
  const text = part.repeat(STREAM_LENGTH / part.length + 1).slice(0, STREAM_LENGTH)
  // A timer fires about a millisecond late.
  const pauseMs = (STREAM_MS * 100) / STREAM_LENGTH - 1
  agents.play('claude', claudeReply(text, { piece: /[\s\S]{1,100}/g, pauseMs }))
  const { frames, keys } = await watchFrames(composer.page(), async () => {
    // Not awaited yet, so that the typing below goes on while the reply streams. The typed letters
    // stay in the composer until `fill` replaces them in the next turn.
    const reply = converse(composer)
    const end = Date.now() + STREAM_MS
    while (Date.now() < end) {
      await composer.press('x')
      await wait(KEY_PAUSE_MS)
    }
    await reply
  })
  const of = `while ${STREAM_LENGTH / 1000},000 characters stream in`
  return [
    { name: `Frames over 50 ms ${of}`, value: frames.length, unit: 'frames', limit: 0 },
    {
      name: `Key to paint ${of}, 95th percentile`,
      value: quantile(keys, 0.95),
      unit: 'ms',
      limit: 50,
    },
  ]
}

async function measureLeaks(
  composer: Locator,
  agents: StandInAgents,
  mainMegabytes: () => Promise<number>,
): Promise<Figure[]> {
  const page = composer.page()
  const session = await page.context().newCDPSession(page)
  const memory = async () => ({
    main: await mainMegabytes(),
    page: await heapMegabytes(session),
  })
  // The first turns load what the app keeps for good, which is no leak.
  await takeTurns(composer, agents, 10)
  const before = await memory()
  await takeTurns(composer, agents, TURNS)
  const after = await memory()
  const pids = [...agents.calls('claude'), ...agents.calls('codex')].map(({ pid }) => pid)
  // Of 30 turns, six fail in Claude and have a reply of Codex ready, which makes 36 programs.
  // Without this check, programs that never started would pass as programs that ended.
  if (pids.length < TURNS * 1.2) throw new Error('Not every turn had its programs')
  const of = `${TURNS} turns, some stopped and some handed over`
  return [
    {
      name: `programs left after ${of}`,
      value: pids.filter(isRunning).length,
      unit: 'processes',
      limit: 0,
    },
    {
      name: `main memory kept after ${of}`,
      value: Math.max(0, after.main - before.main),
      unit: 'MB',
      limit: 3,
    },
    {
      name: `page memory kept after ${of}`,
      value: Math.max(0, after.page - before.page),
      unit: 'MB',
      limit: 1.2,
    },
  ]
}

async function takeTurns(composer: Locator, agents: StandInAgents, turns: number): Promise<void> {
  const reply = claudeReply('A reply of some length. '.repeat(40))
  // The first steps of a reply, and then a program that hangs, so that it is for the app to end
  // it.
  const stopped: Step[] = [...reply.slice(0, 4), { hang: true }]
  const failed = [claudeResult('Out of order', { is_error: true })]
  const pattern = [reply, stopped, reply, failed, reply]
  // One script for each message, in the order in which they are sent. Turns 1, 6 and 11 are among
  // the stopped ones, turns 3, 8 and 13 among the failed.
  agents.play('claude', ...Array.from({ length: turns }, (_, turn) => pattern[turn % 5]!))
  agents.play('codex', codexReply('Codex here.'))
  for (let turn = 0; turn < turns; turn += 1) {
    // Compares the arrays themselves, which works because `pattern` holds the very array
    // `stopped`.
    await converse(composer, pattern[turn % 5] === stopped)
  }
  // A program that was replaced may take a moment to end.
  await wait(1000)
}
