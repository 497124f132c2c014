import { join } from 'node:path'
import { isRecord, text } from '../../shared/values.ts'
import { isFolder } from '../application/storage/files.ts'
import { appendJsonLine, safeReadJsonlTail } from '../application/storage/json-lines.ts'
import { locateLayer, requireOwnFile } from './layer-folder.ts'

const NOTIFICATION_DEDUPE_WINDOW_MS = 6 * 60 * 60 * 1000
const LEVELS = ['info', 'warn', 'action']

interface NotificationEntry {
  level?: string
  title?: string
  body?: string
  source?: string
}

/**
 * Tells the operator something through the workspace's feed. Never fails; false when there is no
 * layer to write to, or when the feed's last row says the same and is less than six hours old.
 */
export function appendNotification(
  rootPath: string,
  entry: NotificationEntry,
  now = Date.now(),
): boolean {
  try {
    const layer = locateLayer(rootPath)
    const folder = join(layer.path, 'notifications')
    if (!isFolder(folder)) return false
    const feed = requireOwnFile(layer.root, join(folder, 'feed.jsonl'))
    const row = {
      ts: new Date(now).toISOString(),
      level: LEVELS.includes(text(entry.level)) ? entry.level : 'info',
      title: text(entry.title).slice(0, 200),
      body: text(entry.body).slice(0, 1000),
      source: text(entry.source).slice(0, 80) || 'system',
    }
    const [previous] = safeReadJsonlTail(feed, 1)
    if (isRecord(previous) && repeats(row, previous, now)) return false
    appendJsonLine(feed, row)
    return true
  } catch {
    return false
  }
}

function repeats(
  row: Record<string, unknown>,
  previous: Record<string, unknown>,
  now: number,
): boolean {
  const saysTheSame = ['title', 'body', 'source', 'level'].every(
    (key) => previous[key] === row[key],
  )
  return saysTheSame && now - Date.parse(text(previous.ts)) < NOTIFICATION_DEDUPE_WINDOW_MS
}
