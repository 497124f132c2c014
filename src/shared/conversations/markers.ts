/** Agents speak to the app in lines of their own inside a reply. They never show. */

interface BoardroomSeatSegment {
  /** Null before the first marker. */
  seat: string | null
  text: string
}

const SEAT_LINE = /^[ \t]*@@seat:([a-z][a-z0-9-]*)@@[ \t]*\r?$/gm
/** A marker that is still being written. A word right before it stays. The lookahead keeps this fast. */
const UNFINISHED_SEAT_LINE =
  /^[ \t]*@(?:@[a-z:@-]*)?$|(?<![a-z:@-])(?=[a-z:@-]*$)([a-z:@-]*?)@@[a-z:@-]*$/im

/** Parts a boardroom reply by speaker. Text behind an unknown seat belongs to the speaker before. */
export function splitBoardroomSeats(
  reply: string,
  isSeat: (id: string) => boolean,
): BoardroomSeatSegment[] {
  const parts: BoardroomSeatSegment[] = []
  let seat: string | null = null
  let start = 0
  const take = (part: string, isOnlyPart = false) => {
    const trimmed = part.trim()
    if (trimmed || isOnlyPart) parts.push({ seat, text: trimmed })
  }
  for (const marker of reply.matchAll(SEAT_LINE)) {
    take(reply.slice(start, marker.index))
    if (isSeat(marker[1]!)) seat = marker[1]!
    start = marker.index + marker[0].length
  }
  const rest = reply.slice(start)
  const lastLine = rest.lastIndexOf('\n') + 1
  take(
    rest.slice(0, lastLine) + rest.slice(lastLine).replace(UNFINISHED_SEAT_LINE, '$1'),
    parts.length === 0,
  )
  return parts
}

const SUGGEST_MARK = '[[suggest-mode:work|'
const SUGGEST_LINE = /^[ \t]*\[\[suggest-mode:work\|([^\]\r\n]*)\]\][ \t]*\r?$/gim

/** Takes out the lines by which an agent suggests a work session, and answers its last reason. */
export function extractSuggestModeMarker(reply: string): { text: string; reason: string } {
  let reason = ''
  const rest = reply.replace(SUGGEST_LINE, (_line, given: string) => {
    reason = given.trim() || reason
    return ''
  })
  return { text: rest.replace(/\n{3,}/g, '\n\n').trim(), reason }
}

const FINAL_SUGGESTION = /^\[\[suggest-mode:work\|([^\]\n]{0,300})\]\]$/

/** For a reply that came whole: only its very end counts. Without a suggestion the reason is null. */
export function takeFinalSuggestion(reply: string): { text: string; reason: string | null } {
  const trimmed = reply.trim()
  const start = trimmed.lastIndexOf(SUGGEST_MARK)
  const found = start < 0 ? null : FINAL_SUGGESTION.exec(trimmed.slice(start))
  return found
    ? { text: trimmed.slice(0, start).trim(), reason: found[1]!.trim() }
    : { text: trimmed, reason: null }
}

/** For a reply that still streams: hides a suggestion's line while it is being written. */
export function hideUnfinishedSuggestion(reply: string): string {
  const start = reply.lastIndexOf('\n') + 1
  const line = reply.slice(start).trimStart().toLowerCase()
  const isBegun =
    line !== '' &&
    (SUGGEST_MARK.startsWith(line) || (line.startsWith(SUGGEST_MARK) && !line.includes(']]')))
  return isBegun ? reply.slice(0, start) : reply
}

/** What `claude` says when it no longer has the conversation that it should go on with. */
export function saysConversationIsGone(message: string): boolean {
  return /no conversation found/i.test(message)
}

/**
 * Whether a resumed turn failed because of its session, so that a fresh one may do better. Plans
 * have session limits too, and those say nothing about the conversation.
 */
export function isLostSession(message: string): boolean {
  return (
    saysConversationIsGone(message) || (/resume|session/i.test(message) && !/limit/i.test(message))
  )
}
