import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { type GoogleStandIn, startGoogleStandIn } from '../stand-ins/google.ts'
import { openView } from '../stand-ins/open-view.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median, quantile, timed } from './figure.ts'
import { measurePresses } from './presses.ts'

const ROUNDS = 15
const THREADS = 500
const FIRST_THREADS = 200
const ANSWER_MS = 30
const LARGE_STORE = 10_000

export async function run(): Promise<Figure[]> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-')))
  const store = join(folder, 'mail')
  mkdirSync(join(store, 'messages'), { recursive: true })
  writeFileSync(join(store, 'state.json'), '{}')
  writeFileSync(join(folder, 'credentials.json'), '{"gmail":{"clientId":"id","clientSecret":"s"}}')
  writeFileSync(join(folder, 'dovan-gmail-token.json'), '{"access_token":"token-0"}')
  const google = await startGoogleStandIn()
  const app = await startRealApp('inherit', {
    ORRELIN_GOOGLE_API: google.address,
    ORRELIN_CREDS_DIR: folder,
    ORRELIN_MAIL_DIR: store,
  })
  try {
    return [
      await measureFirstSync(app.page, google),
      await measureAction(app.page, join(folder, 'empty.cjs')),
      await measureKeys(app.page, google),
      await measureList(app.page, store),
    ]
  } finally {
    await app.stop()
    google.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function measureFirstSync(page: Page, google: GoogleStandIn): Promise<Figure> {
  for (let letter = 0; letter < FIRST_THREADS; letter += 1) google.mail.deliver()
  google.behavior.delayMs = ANSWER_MS
  const bare = await timed(async () => {
    let left = FIRST_THREADS
    const requestInTurn = async () => {
      while (left > 0) {
        left -= 1
        const address = `${google.address}/gmail/v1/users/me/threads/thread-00001`
        const headers = { authorization: 'Bearer token-0' }
        await (await fetch(address, { headers })).text()
      }
    }
    await Promise.all(Array.from({ length: 4 }, requestInTurn))
  })
  const value = await timed(async () => {
    const { synced } = await page.evaluate(() => window.kelvoOS.mailSync())
    if (synced !== FIRST_THREADS) throw new Error(`Only ${synced} threads came`)
  })
  google.behavior.delayMs = 0
  return {
    name: `First sync of ${FIRST_THREADS} threads at ${ANSWER_MS} ms an answer, beside four requests at a time`,
    value,
    unit: 'ms',
    yardstick: bare,
    limit: 1.3,
  }
}

/** Archiving and an empty script take turns, so that a busy machine slows them alike. */
async function measureAction(page: Page, empty: string): Promise<Figure> {
  writeFileSync(empty, '')
  const bare: number[] = []
  const archived: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    bare.push(
      await timed(
        () =>
          new Promise((resolve) => {
            spawn(process.execPath, [empty], { stdio: 'pipe' }).once('close', resolve)
          }),
      ),
    )
    archived.push(
      await page.evaluate(
        async (threadId) => {
          const started = performance.now()
          const { ok } = await window.kelvoOS.mailAction('archive', { threadId })
          if (!ok) throw new Error('The thread was not archived')
          return performance.now() - started
        },
        `thread-${String(round + 1).padStart(5, '0')}`,
      ),
    )
  }
  return {
    name: 'Archive a thread, from request to answer, beside an empty script',
    value: median(archived),
    unit: 'ms',
    yardstick: median(bare),
    limit: 1.5,
  }
}

async function measureKeys(page: Page, google: GoogleStandIn): Promise<Figure> {
  for (let letter = FIRST_THREADS; letter < THREADS; letter += 1) google.mail.deliver()
  await page.evaluate(() => window.kelvoOS.mailSync())
  await enterWorkbench(page)
  await openView(page, 'Mail')
  await page.getByRole('listbox', { name: 'Threads' }).waitFor()
  const keys = [...'j'.repeat(80), ...'je'.repeat(20)]
  const times = await measurePresses(
    page,
    'keydown',
    keys.map((key) => () => page.keyboard.press(key)),
  )
  const left = THREADS - ROUNDS - 20
  await page.getByText(`Important · ${left} threads`).waitFor()
  return {
    name: `j held down and e among ${THREADS} threads, key to paint, 95th percentile`,
    value: quantile(times, 0.95),
    unit: 'ms',
    limit: 50,
  }
}

/** Searches a large store, and times the longest that another request has to wait meanwhile. */
async function measureList(page: Page, store: string): Promise<Figure> {
  const lines = Array.from({ length: LARGE_STORE }, (_, number) =>
    JSON.stringify({
      id: `thread-${number + 10_000}`,
      historyId: '1',
      subject: `Subject ${number}`,
      snippet: 'A few words of the newest message. '.repeat(5),
      participants: ['Ann Lee <ann@example.com>', 'Dana <dana@harbor.example>'],
      labels: ['INBOX', 'CATEGORY_UPDATES'],
      lastTs: 2e12 - number,
      unread: false,
      messageCount: 1,
    }),
  )
  writeFileSync(join(store, 'threads.jsonl'), `${lines.join('\n')}\n`)
  const waits = await page.evaluate(async (rounds) => {
    const waits: number[] = []
    for (let round = 0; round < rounds; round += 1) {
      let isListed = false
      const listed = window.kelvoOS.mailList({ q: 'subject 9', limit: 1 }).then((answer) => {
        if (!answer.ok || answer.total < 1000) throw new Error('Threads are missing')
        isListed = true
      })
      let longest = 0
      while (!isListed) {
        const asked = performance.now()
        await window.kelvoOS.readPageState('bench:none')
        longest = Math.max(longest, performance.now() - asked)
      }
      await listed
      waits.push(longest)
    }
    return waits
  }, ROUNDS)
  return {
    name: `Longest wait for the main process while it searches ${LARGE_STORE} threads`,
    value: median(waits),
    unit: 'ms',
    limit: 50,
  }
}
