import { existsSync } from 'node:fs'
import { join } from 'node:path'
import {
  BOARDROOM_POSTS_READ,
  type BoardroomDebate,
  type BoardroomFeedRow,
  type BoardroomRecord,
} from '../../shared/boardroom/types.ts'
import { compareText } from '../../shared/compare.ts'
import { ARCHIVED_SNAPSHOT } from '../application/core/core-places.ts'
import { siteConfig } from '../application/core/site-config.ts'
import { firstExisting, readFolder, readText, safeStat } from '../application/storage/files.ts'
import { readPosts } from './boardroom/feed.ts'
import { parseDebate } from './boardroom/transcript.ts'

export { parseDebate }

const DEBATES = 50

/** What the board said: its debates, and what agents posted. Missing files leave both empty. */
export function buildBoardroom(coreRoot: string): BoardroomRecord {
  const debates = readDebates(coreRoot)
  const { rows: feed, ...feedMeta } = readFeedInfo(coreRoot)
  const counts = { debates: debates.length, feed: feed.length }
  return { coreRoot, debates, feed, feedMeta, counts }
}

/** The files of the debates, the newest first: their names begin with the date. */
function listDebates(coreRoot: string): { folder: string; names: string[] } {
  const folder = firstExisting(
    join(coreRoot, 'orrelin-mind/runtime/state/boardroom-relay'),
    join(coreRoot, 'orrelin-mind/archive/reports/boardroom-debates'),
    join(coreRoot, ARCHIVED_SNAPSHOT, 'state/boardroom-relay'),
    join(coreRoot, 'state/boardroom-relay'),
  )
  const names = readFolder(folder)
    .map(({ name }) => name)
    .filter((name) => name.endsWith('.md'))
    .sort((a, b) => compareText(b, a))
  return { folder, names }
}

/** Counts all debates, not only the newest, which `readDebates` reads. */
export function countDebates(coreRoot: string): number {
  return listDebates(coreRoot).names.length
}

export function readDebates(coreRoot: string, limit = DEBATES): BoardroomDebate[] {
  const { folder, names } = listDebates(coreRoot)
  return names.slice(0, limit).flatMap((name) => {
    const text = readText(join(folder, name))
    return text ? [parseDebate(text, name)] : []
  })
}

export function readFeedInfo(
  coreRoot: string,
  limit = BOARDROOM_POSTS_READ,
): BoardroomRecord['feedMeta'] & { rows: BoardroomFeedRow[] } {
  const { legacyClientRoot } = siteConfig()
  const file = firstExisting(
    join(coreRoot, 'orrelin-mind/runtime/boardroom/feed.jsonl'),
    join(coreRoot, 'orrelin-mind/runtime/state/boardroom/feed.jsonl'),
    ...(legacyClientRoot ? [join(coreRoot, legacyClientRoot, 'data/boardroom/feed.jsonl')] : []),
    join(coreRoot, ARCHIVED_SNAPSHOT, 'data/boardroom/feed.jsonl'),
    join(coreRoot, 'data/boardroom/feed.jsonl'),
  )
  const rows = readPosts(file, limit)
  const channels = new Set(rows.flatMap(({ channel }) => channel || []))
  return {
    file,
    exists: existsSync(file),
    updatedAt: safeStat(file)?.mtime.toISOString() ?? null,
    latestTs: rows.find(({ ts }) => ts)?.ts ?? null,
    channels: [...channels].sort(compareText),
    rows,
  }
}

export function readFeed(coreRoot: string, limit = BOARDROOM_POSTS_READ): BoardroomFeedRow[] {
  return readFeedInfo(coreRoot, limit).rows
}
