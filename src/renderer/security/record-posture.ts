import type { SecurityPosture } from '../../shared/security/types.ts'
import {
  buildPostureFingerprint,
  diffPostureFingerprints,
  type PostureChange,
  type PostureFingerprint,
} from './model/fingerprint.ts'
import { journalOf, recordPosture } from './model/journal.ts'
import { dropLapsedAcks, riskRows } from './model/risks.ts'
import { storedJournal, storedRiskAcks } from './stored.ts'

/**
 * What a load that succeeded leaves behind: acknowledgements lapse with their risks, and the journal
 * notes what changed since its last entry. Answers those changes.
 */
export function recordLoadedPosture(posture: SecurityPosture, coreRoot: string): PostureChange[] {
  storedRiskAcks.change((acks) => dropLapsedAcks(acks, riskRows(posture)))
  if (!coreRoot) return []
  const newest = () => journalOf(storedJournal.get(), coreRoot).entries.at(-1)
  const before = newest()
  const now = new Date().toISOString()
  storedJournal.change((journal) =>
    recordPosture(journal, buildPostureFingerprint(posture, coreRoot, now)),
  )
  const after = newest()
  return before && after && after !== before ? diffPostureFingerprints(before, after) : []
}

/** What the operator did on the page itself. The next load then finds nothing new in it. */
export type OwnChange = Pick<PostureFingerprint, 'lastReviewed'>

export function recordOwnChange(change: OwnChange, coreRoot: string): void {
  const at = new Date().toISOString()
  storedJournal.change((journal) => {
    const newest = journalOf(journal, coreRoot).entries.at(-1)
    return newest ? recordPosture(journal, { ...newest, ...change, at }) : journal
  })
}
