import type { CredentialSourceReport } from '../../../shared/operations/types.ts'
import type { SecurityPosture } from '../../../shared/security/types.ts'
import { isRecord, record, text, textList } from '../../../shared/values.ts'
import { without } from '../../../shared/without.ts'
import type { SecurityPanelId } from './panels.ts'
import { type PhiState, phiStateOf, provenanceStateLabel } from './provenance.ts'
import { riskRows } from './risks.ts'

type CredentialMark = Pick<CredentialSourceReport, 'label' | 'present' | 'risk'>

/** What the journal keeps of a posture. */
export interface PostureFingerprint {
  at: string
  coreRoot: string
  updateFeedConfigured: boolean | null
  credentials: CredentialMark[]
  phiState: PhiState
  hardRulesCount: number
  humanGatesCount: number
  riskLabels: string[]
  /** At most 20: more can't be seen in the window that is counted. */
  auditRowsWindowed: number | null
  /** Null for none; earlier entries don't tell. */
  lastReviewed?: string | null
}

const AUDIT_WINDOW = 20

export function buildPostureFingerprint(
  posture: SecurityPosture,
  coreRoot: string,
  at: string,
): PostureFingerprint {
  return {
    at,
    coreRoot,
    updateFeedConfigured: posture.releaseIntegrity.updateFeedConfigured,
    credentials: posture.credentialSources.map(({ label, present, risk }) => ({
      label,
      present,
      risk,
    })),
    phiState: phiStateOf(posture),
    hardRulesCount: posture.hardRules.length,
    humanGatesCount: posture.humanGates.length,
    riskLabels: riskRows(posture).map(({ label }) => label),
    auditRowsWindowed: Math.min(posture.audit.commandLogRows, AUDIT_WINDOW),
    lastReviewed: posture.lastReviewed,
  }
}

export function samePostureFingerprint(a: PostureFingerprint, b: PostureFingerprint): boolean {
  return postureSignature(a) === postureSignature(b)
}

function postureSignature({ at: _at, lastReviewed = 'unknown', ...rest }: PostureFingerprint) {
  return JSON.stringify([
    rest.coreRoot,
    rest.updateFeedConfigured,
    rest.credentials,
    rest.phiState,
    rest.hardRulesCount,
    rest.humanGatesCount,
    rest.riskLabels,
    rest.auditRowsWindowed,
    lastReviewed,
  ])
}

/** Null for what is no entry. */
export function readFingerprint(stored: unknown): PostureFingerprint | null {
  if (!isRecord(stored)) return null
  const { credentials, lastReviewed } = stored
  return {
    at: text(stored.at),
    coreRoot: text(stored.coreRoot),
    updateFeedConfigured:
      typeof stored.updateFeedConfigured === 'boolean' ? stored.updateFeedConfigured : null,
    credentials: (Array.isArray(credentials) ? credentials : []).map(record).map((mark) => ({
      label: text(mark.label),
      present: mark.present === true,
      risk: text(mark.risk) as CredentialMark['risk'],
    })),
    phiState: text(stored.phiState) as PhiState,
    hardRulesCount: Number(stored.hardRulesCount) || 0,
    humanGatesCount: Number(stored.humanGatesCount) || 0,
    riskLabels: textList(stored.riskLabels),
    auditRowsWindowed:
      typeof stored.auditRowsWindowed === 'number' ? stored.auditRowsWindowed : null,
    ...(lastReviewed !== undefined && { lastReviewed: text(lastReviewed) || null }),
  }
}

export interface PostureChange {
  text: string
  tone: 'ok' | 'warn' | 'neutral'
  panel: SecurityPanelId
}

export function diffPostureFingerprints(
  previous: PostureFingerprint,
  next: PostureFingerprint,
): PostureChange[] {
  const changes: PostureChange[] = []
  const compare = (
    panel: SecurityPanelId,
    name: string,
    describe: (fingerprint: PostureFingerprint) => string | number,
    tone: PostureChange['tone'] = 'neutral',
  ) => {
    const [before, after] = [describe(previous), describe(next)]
    if (before !== after) changes.push({ text: `${name}: ${before} → ${after}`, tone, panel })
  }
  compare('release', 'Update Feed', feedWord, next.updateFeedConfigured ? 'ok' : 'warn')
  changes.push(...credentialChanges(previous.credentials, next.credentials))
  compare(
    'phi',
    'PHI guard',
    ({ phiState }) => provenanceStateLabel(phiState),
    next.phiState === 'monitored' ? 'ok' : 'warn',
  )
  compare(
    'rules',
    'Canon reviewed',
    reviewWord,
    previous.lastReviewed === undefined ? 'neutral' : 'ok',
  )
  compare('rules', 'Hard rules', ({ hardRulesCount }) => hardRulesCount)
  compare('gates', 'Human gates', ({ humanGatesCount }) => humanGatesCount)
  for (const label of without(next.riskLabels, previous.riskLabels)) {
    changes.push({ text: `+1 risk: ${label}`, tone: 'warn', panel: 'risk' })
  }
  for (const label of without(previous.riskLabels, next.riskLabels)) {
    changes.push({ text: `resolved: ${label}`, tone: 'ok', panel: 'risk' })
  }
  compare('audit', 'Audit rows (tail window)', auditWord)
  return changes
}

function feedWord({ updateFeedConfigured }: PostureFingerprint): string {
  if (updateFeedConfigured === null) return 'unknown'
  return updateFeedConfigured ? 'set' : 'missing'
}

function reviewWord({ lastReviewed }: PostureFingerprint): string {
  return lastReviewed === undefined ? 'unknown' : (lastReviewed ?? 'none')
}

function auditWord({ auditRowsWindowed: rows }: PostureFingerprint): string {
  if (rows === null) return 'unknown'
  return rows >= AUDIT_WINDOW ? `${AUDIT_WINDOW}+` : String(rows)
}

const countPresentCredentials = (credentials: readonly CredentialMark[]) =>
  credentials.filter(({ present }) => present).length

function credentialChanges(
  previous: readonly CredentialMark[],
  next: readonly CredentialMark[],
): PostureChange[] {
  const appeared: string[] = []
  const missing: string[] = []
  const risks: PostureChange[] = []
  for (const { label, present, risk } of next) {
    const before = previous.find((credential) => credential.label === label)
    if (present && !before?.present) appeared.push(label)
    else if (!present && before?.present) missing.push(label)
    else if (before && before.risk !== risk) {
      const change = `${label}: ${before.risk} → ${risk}`
      const tone = risk === 'ok' ? 'ok' : 'warn'
      risks.push({ text: `Credential risk — ${change}`, tone, panel: 'credentials' })
    }
  }
  for (const { label, present } of previous) {
    if (present && !next.some((credential) => credential.label === label)) missing.push(label)
  }
  if (appeared.length + missing.length === 0) return risks
  const parts = [
    appeared.length > 0 && `${appeared.join(', ')} appeared`,
    missing.length > 0 && `${missing.join(', ')} went missing`,
  ]
  const before = `${countPresentCredentials(previous)}/${previous.length}`
  const after = `${countPresentCredentials(next)}/${next.length}`
  return [
    {
      text: `Credential Sources: ${before} → ${after} (${parts.filter(Boolean).join('; ')})`,
      tone: missing.length > 0 ? 'warn' : 'ok',
      panel: 'credentials',
    },
    ...risks,
  ]
}

export function summarizePostureFingerprint(fingerprint: PostureFingerprint): string[] {
  const { credentials, phiState, hardRulesCount, humanGatesCount, riskLabels } = fingerprint
  return [
    `Update Feed: ${feedWord(fingerprint)}`,
    `Credential Sources: ${countPresentCredentials(credentials)}/${credentials.length} present`,
    `PHI guard: ${provenanceStateLabel(phiState)}`,
    `Hard rules: ${hardRulesCount} · Human gates: ${humanGatesCount}`,
    `Canon reviewed: ${reviewWord(fingerprint)}`,
    `Risks: ${riskLabels.join('; ') || 'none'}`,
    `Audit rows (tail window): ${auditWord(fingerprint)}`,
  ]
}
