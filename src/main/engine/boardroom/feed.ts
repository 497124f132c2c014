import type { BoardroomFeedRow } from '../../../shared/boardroom/types.ts'
import { parseRecord, text } from '../../../shared/values.ts'
import { readLastRows } from '../../application/storage/json-lines.ts'

const TEXT_FIELDS = ['ts', 'agent', 'channel', 'title', 'body', 'messageId'] as const

/** The newest posts first. Agents append them, so a line that is no post is passed over. */
export function readPosts(file: string, limit: number): BoardroomFeedRow[] {
  return readLastRows(file, limit, readPost).reverse()
}

function readPost(line: string): BoardroomFeedRow[] {
  const post = parseRecord(line)
  if (!post) return []
  const given = TEXT_FIELDS.filter((field) => field in post)
  return [{ ...post, ...Object.fromEntries(given.map((field) => [field, text(post[field])])) }]
}
