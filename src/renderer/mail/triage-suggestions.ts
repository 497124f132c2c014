import { isRecord, parseJson, text } from '../../shared/values.ts'

export const TRIAGE_ACTION_LABELS = {
  archive: 'Archive',
  star: 'Star',
  'mark-read': 'Mark read',
} as const
type SuggestedAction = keyof typeof TRIAGE_ACTION_LABELS

export interface MailTriageSuggestion {
  threadId: string
  action: SuggestedAction
  reason: string
  subject: string
}

const MAX_TRIAGE_SUGGESTIONS = 5
const REASON_LENGTH = 140

/** Reads an agent's suggestions, whatever it wrapped them in. `subjects`: of its threads, by id. */
export function parseMailTriageSuggestions(
  answer: string,
  subjects: ReadonlyMap<string, string>,
): MailTriageSuggestion[] {
  const bare = answer.replace(/```(?:\w+)?\n?/g, '')
  const found = new Map<string, MailTriageSuggestion>()
  for (const candidate of candidates(bare)) {
    if (found.size === MAX_TRIAGE_SUGGESTIONS) break
    if (!isRecord(candidate)) continue
    const { threadId, action, reason } = candidate
    const subject = typeof threadId === 'string' ? subjects.get(threadId) : undefined
    if (subject === undefined || !isSuggestedAction(action) || found.has(text(threadId))) continue
    found.set(text(threadId), {
      threadId: text(threadId),
      action,
      reason: text(reason).trim().slice(0, REASON_LENGTH) || 'Suggested',
      subject,
    })
  }
  return [...found.values()]
}

function isSuggestedAction(action: unknown): action is SuggestedAction {
  return typeof action === 'string' && Object.hasOwn(TRIAGE_ACTION_LABELS, action)
}

/** The suggestions in an answer, unchecked: a JSON list, else one record a line. */
function candidates(answer: string): unknown[] {
  const list = answer.trim().startsWith('[') ? parseJson(answer) : null
  if (Array.isArray(list) && list.length > 0) return list
  const lines = answer.split('\n').filter((line) => line.trim().startsWith('{'))
  return lines.map(parseJson)
}
