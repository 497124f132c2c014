import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Client } from 'pg'
import { startTestDatabase } from '../stand-ins/database/server.ts'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

/** 2,000 tasks, 1,500 of them open. */
const BACKLOG = `
  insert into orrelin.tasks (tenant_id, title, notes, status, priority, due, project, tags)
  select tenants.id, 'Task number ' || number, repeat('A line of notes. ', number % 12),
    case when number % 4 = 0 then 'done' else 'open' end,
    (array['max', 'high', 'med', 'low'])[1 + number % 4 * 7 % 4],
    case when number % 3 > 0 then '2026-0' || 1 + number % 9 || '-15' end,
    'project-' || number % 20, array['tag-' || number % 7]
  from orrelin.tenants, generate_series(1, 2000) as number where slug = 'orrelin'`

/** Runs the app on a database of its own that holds a long backlog. */
export async function withTeamTasks<Result>(
  measure: (app: RealApp, database: Client) => Promise<Result>,
): Promise<Result> {
  const credentials = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-')))
  const server = await startTestDatabase()
  try {
    writeFileSync(join(credentials, 'supabase-ca.pem'), server.authority)
    await server.run(BACKLOG)
    const app = await startRealApp('inherit', {
      ORRELIN_PG_URL: server.url,
      ORRELIN_CREDS_DIR: credentials,
    })
    const database = await server.connect()
    try {
      return await measure(app, database)
    } finally {
      await database.end()
      await app.stop()
    }
  } finally {
    await server.stop()
    rmSync(credentials, { recursive: true, force: true })
  }
}
