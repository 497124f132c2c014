import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { commandLogStats } from './command-log-stats.ts'
import { monitorStatus } from './monitor-feed.ts'

let core: string

beforeEach(() => {
  core = temporaryFolder()
})

test('reads what each watchdog left', async () => {
  const missing = { status: null, heartbeat: null, present: false }
  expect(await monitorStatus(core)).toMatchObject({
    ok: true,
    feeds: [
      { name: 'memwatch', ...missing },
      { name: 'codex-watch', ...missing },
    ],
  })
  const folder = join(core, 'orrelin-mind', 'runtime', 'monitor')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'memwatch.status'), 'ok: 9 GB free\n')
  writeFileSync(join(folder, 'memwatch.heartbeat'), '1767340800\n')
  writeFileSync(join(folder, 'codex-watch.heartbeat'), '-5')
  expect(await monitorStatus(core)).toMatchObject({
    feeds: [
      {
        present: true,
        status: 'ok: 9 GB free',
        heartbeat: '1767340800',
        heartbeatMs: 1_767_340_800_000,
        mtimeMs: expect.any(Number),
      },
      { present: false, status: null, heartbeat: '-5', heartbeatMs: null, mtimeMs: null },
    ],
  })
})

test('counts every row of the command log, readable or not', async () => {
  const path = join(core, 'log.jsonl')
  expect(await commandLogStats(path)).toEqual({ ok: true, total: 0, path })
  writeFileSync(path, `{"a":1}\r\n  \nnot json\n\n${'x'.repeat(200_000)}`)
  expect(await commandLogStats(path)).toEqual({ ok: true, total: 3, path })
  expect(await commandLogStats(core)).toMatchObject({ ok: false, total: 0 })
})
