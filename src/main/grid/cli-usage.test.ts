/*
 * Writes transcripts and logs into a temporary home folder, sets how old they are, and checks the
 * report that createCliUsage reads from them. One `now` dates the rows and the files and is passed
 * to the reader, so the time limits don't depend on how long a test takes.
 */
import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { createCliUsage } from './cli-usage.ts'

const now = Date.now()
const HOUR = 60 * 60_000

/**
 * A row given as a string is written raw, so a test can add a line that isn't valid JSON.
 */
function usageOf(files: Record<string, unknown[]>, ageHours = 0) {
  const home = temporaryFolder(
    Object.fromEntries(
      Object.entries(files).map(([name, rows]) => [
        name,
        rows.map((row) => (typeof row === 'string' ? row : JSON.stringify(row))).join('\n'),
      ]),
    ),
  )
  const modified = new Date(now - ageHours * HOUR)
  // Set after writing, since the readers pick files by modification time.
  for (const name of Object.keys(files)) utimesSync(join(home, name), modified, modified)
  return createCliUsage(home)(now)
}

const limits = (primary: unknown, secondary?: unknown) => ({
  payload: { info: { rate_limits: { plan_type: 'pro', primary, secondary } } },
})

// In the first case, the last two rows hold no limits and are passed over; then 42.5 rounds to 43
// and a window of 0 minutes becomes null.
test.each([
  [
    'the newest limits',
    [
      limits({ used_percent: 1 }),
      limits({ used_percent: 42.5, window_minutes: 0, resets_at: 99 }, { used_percent: 7 }),
      'no JSON with rate_limits',
      { note: 'rate_limits' },
    ],
    0,
    {
      plan: 'pro',
      windows: [
        { pct: 43, windowMinutes: null, resetsAt: 99 },
        { pct: 7, windowMinutes: null, resetsAt: null },
      ],
      asOf: now,
    },
  ],
  ['no older ones', [limits({ used_percent: 1 }), limits({ used_percent: '2' })], 0, null],
  ['nothing of last week', [limits({ used_percent: 1 })], 8 * 24, null],
])('codex: %s', (_name, rows, ageHours, codex) => {
  const file = '.codex/sessions/2026/01/02/log.jsonl'
  expect(usageOf({ [file]: rows }, ageHours)).toMatchObject({ codex, claude: null })
})

test('claude: the tokens of the last five hours, without those read from a cache', () => {
  const spent = (hoursAgo: number, usage?: object, id?: string) => ({
    timestamp: new Date(now - hoursAgo * HOUR).toISOString(),
    message: { id, usage },
  })
  const usage = { input_tokens: 1, output_tokens: 20, cache_read_input_tokens: 5000 }
  const files = {
    '.claude/projects/a/1.jsonl': [
      // A message has a row for each of its parts, and every row the cost of the whole.
      spent(1, { ...usage, output_tokens: 3 }, 'msg_1'),
      spent(1, { ...usage, cache_creation_input_tokens: 300 }, 'msg_1'),
      spent(5.1, usage),
      spent(1),
      '{"usage',
    ],
    '.claude/projects/a/b/2.jsonl': [spent(4.9, usage), spent(4.9, usage)],
  }
  // The last msg_1 row counts 1 + 20 + 300 = 321 and the two rows without an id 21 each, which
  // makes 363. The row 5.1 hours old is left out.
  expect(usageOf(files).claude).toEqual({ tokens5h: 363, files: 2 })
  expect(usageOf({ '.claude/projects/a/1.jsonl': [spent(6, usage)] }).claude).toBeNull()
})
