import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import type { Page } from 'playwright-core'
import type { Page as AppPage } from '../src/host/api.ts'
import { createGrid } from '../src/main/grid/index.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import type { Figure } from './figure.ts'

const KEYS = 150
const TRANSCRIPTS = 40
const MEBIBYTE = 1024 * 1024
const ROUNDS = 2

export async function run(): Promise<Figure[]> {
  return [await measureEcho(), ...(await measureFeeds())]
}

async function measureEcho(): Promise<Figure> {
  const app = await startRealApp()
  try {
    const plain = await echoTime(app.page, app.core, false)
    const persistent = await echoTime(app.page, app.core, true)
    return {
      name: 'Key to echo in a persistent terminal beyond a plain one, 95th percentile',
      value: Math.max(0, persistent - plain),
      unit: 'ms',
      limit: 10,
    }
  } finally {
    await app.stop()
  }
}

function echoTime(page: Page, folder: string, persistent: boolean): Promise<number> {
  return page.evaluate(
    async ({ folder, persistent, keys }) => {
      const { kelvoOS } = window
      const session = await kelvoOS.terminalCreate(folder, {}, undefined, { persistent })
      if (session.persistent !== persistent) throw new Error('This needs tmux 3.2 or newer')
      let heard = (_data: string) => {}
      kelvoOS.onTerminalData((event) => {
        if (event.id !== session.id) return
        kelvoOS.terminalConsumed(session.id, event.seq)
        heard(event.data)
      })
      await kelvoOS.terminalAck(session.id)
      const send = (data: string, answer: string) =>
        new Promise<void>((resolve) => {
          heard = (output) => output.includes(answer) && resolve()
          kelvoOS.terminalWrite(session.id, data)
        })
      await send('echo rea""dy; cat\n', 'ready')
      const times: number[] = []
      for (let key = 0; key < keys; key += 1) {
        const start = performance.now()
        await send('x', 'x')
        times.push(performance.now() - start)
        await new Promise((resolve) => setTimeout(resolve, 5))
      }
      await kelvoOS.terminalKill(session.id)
      return times.sort((a, b) => a - b)[Math.floor(keys * 0.95)]!
    },
    { folder, persistent, keys: KEYS },
  )
}

async function measureFeeds(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'orrelin-bench-grid-'))
  const { HOME } = process.env
  // The thread that reads the transcripts looks for them there.
  process.env.HOME = home
  try {
    const figures: Figure[] = []
    for (const [name, channel, mebibytes] of [
      ['the census', 'kelvo:agentCensus', 2],
      ['reading the usage', 'kelvo:cliUsage', 4],
    ] as const) {
      writeTranscripts(join(home, '.claude', 'projects', 'shop'), mebibytes * MEBIBYTE)
      const blocks: number[] = []
      for (let round = 0; round < ROUNDS; round += 1) blocks.push(await measureFeed(channel))
      figures.push({
        name: `Longest block of the main process during ${name}, ${TRANSCRIPTS} transcripts of ${mebibytes} MiB`,
        // Other programs on the machine can only add to it.
        value: Math.min(...blocks),
        unit: 'ms',
        limit: 20,
      })
    }
    return figures
  } finally {
    process.env.HOME = HOME
    rmSync(home, { recursive: true, force: true })
  }
}

async function measureFeed(channel: 'kelvo:agentCensus' | 'kelvo:cliUsage'): Promise<number> {
  const startup = {
    MAIN_FOLDER: join(process.cwd(), 'dist', 'main'),
    USER_DATA: process.env.HOME,
  }
  const { handlers, stop } = createGrid({ startup } as Parameters<typeof createGrid>[0], {
    liveSessions: () => [],
    processes: async () => new Map(),
    beforeKill() {},
  })
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  // The worker thread alone doesn't keep this process running.
  const keepsRunning = setInterval(() => {}, 1000)
  const answer = await handlers[channel]({} as AppPage)
  clearInterval(keepsRunning)
  stop()
  delay.disable()
  const found = 'adopted' in answer ? answer.adopted.length : answer.claude?.files
  if (found !== TRANSCRIPTS) throw new Error(`Not every transcript was read: ${String(found)}`)
  return delay.max / 1e6
}

function writeTranscripts(folder: string, bytes: number): void {
  const timestamp = new Date().toISOString()
  const rows = Array.from({ length: 50 }, (_, index) => {
    const usage = { input_tokens: 10, output_tokens: 20 }
    const call = { type: 'tool_use', name: 'Agent', id: `call-${index}`, input: {} }
    const result = { type: 'tool_result', tool_use_id: `call-${index}`, content: 'x'.repeat(2000) }
    const said = { type: 'text', text: 'Reading the orders of last week. '.repeat(20) }
    return [
      { type: 'assistant', timestamp, cwd: '/shop', message: { usage, content: [said, call] } },
      { type: 'user', timestamp, cwd: '/shop', message: { content: [result] } },
    ]
  })
  const lines = `${rows
    .flat()
    .map((row) => JSON.stringify(row))
    .join('\n')}\n`
  const transcript = lines.repeat(Math.ceil(bytes / lines.length))
  mkdirSync(folder, { recursive: true })
  for (let file = 0; file < TRANSCRIPTS; file += 1) {
    writeFileSync(join(folder, `${file}.jsonl`), transcript)
  }
}
