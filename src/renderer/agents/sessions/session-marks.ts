import { parseJson, record, text } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'

export const AGENTS_SAMPLE_SEEN_KEY = 'orrelin.agents.sampleSeen'
const AGENTS_SESSIONS_SEEN_KEY = 'orrelin.agents.sessionsSeen.v1'

export function readLastSeen(): string | null {
  return text(record(parseJson(pageState.read(AGENTS_SESSIONS_SEEN_KEY))).lastSeenIso) || null
}

export function saveLastSeen(): void {
  const lastSeenIso = new Date().toISOString()
  pageState.write(AGENTS_SESSIONS_SEEN_KEY, JSON.stringify({ lastSeenIso }))
}
