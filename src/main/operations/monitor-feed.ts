import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { MonitorStatus } from '../../shared/channels/operations.ts'
import type { MonitorFeed } from '../../shared/operations/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { readRegularFile } from '../application/storage/regular-files.ts'

const WATCHDOGS = ['memwatch', 'codex-watch']

/** What the Core's always-on watchdogs last reported. */
export async function monitorStatus(coreRoot: string): Promise<MonitorStatus> {
  const dir = join(coreRoot, 'orrelin-mind', 'runtime', 'monitor')
  try {
    const feeds = await Promise.all(WATCHDOGS.map((name) => readMonitorFeed(dir, name)))
    return { ok: true, now: Date.now(), dir, feeds }
  } catch (error) {
    return { ok: false, error: errorMessage(error), now: Date.now(), feeds: [] }
  }
}

async function readMonitorFeed(folder: string, name: string): Promise<MonitorFeed> {
  const statusFile = join(folder, `${name}.status`)
  const [status, heartbeat, stats] = await Promise.all([
    readTrimmed(statusFile),
    readTrimmed(join(folder, `${name}.heartbeat`)),
    stat(statusFile).catch(() => null),
  ])
  const seconds = Number(heartbeat)
  return {
    name,
    status,
    heartbeat,
    heartbeatMs: Number.isFinite(seconds) && seconds > 0 ? seconds * 1000 : null,
    mtimeMs: status === null ? null : (stats?.mtimeMs ?? null),
    present: status !== null,
  }
}

async function readTrimmed(file: string): Promise<string | null> {
  try {
    return (await readRegularFile(file)).toString('utf8').trim()
  } catch {
    return null
  }
}
