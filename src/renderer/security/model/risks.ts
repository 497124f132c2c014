import type {
  CredentialSourceReport,
  IssueSeverity,
  SecurityDiagnostics,
} from '../../../shared/operations/types.ts'
import type { SecurityPosture } from '../../../shared/security/types.ts'
import { isRecord, record, text } from '../../../shared/values.ts'
import type { SecurityPanelId } from './panels.ts'
import type { PhiState } from './provenance.ts'

export interface RiskRow {
  /** Unique, also among rows that have the same label and detail. */
  key: string
  /** What the operator opens and acknowledges: the label, and the detail where labels repeat. */
  id: string
  severity: IssueSeverity
  label: string
  detail: string
  remediation: 'phi' | 'update-feed' | 'credential' | 'generic'
  credential?: CredentialSourceReport
}

type Dangers = Pick<SecurityDiagnostics, 'dangerStates' | 'credentialSources'>

export function riskRows({ dangerStates, credentialSources }: Dangers): RiskRow[] {
  const rows = dangerStates.map((danger): Omit<RiskRow, 'id' | 'key'> => {
    if (danger.label === 'PHI index guard not readable') {
      const label = 'PHI index guard not monitored on this Core'
      return { ...danger, severity: 'info', label, remediation: 'phi' }
    }
    if (danger.label === 'Update feed not configured') {
      return { ...danger, remediation: 'update-feed' }
    }
    const credential = credentialSources.find(({ label }) => danger.label.startsWith(label))
    return credential
      ? { ...danger, remediation: 'credential', credential }
      : { ...danger, remediation: 'generic' }
  })
  return rows.map((row, index) => {
    const alike = rows.filter(({ label }) => label === row.label)
    const twins = rows.slice(0, index).filter((other) => distinctId(other) === distinctId(row))
    return {
      ...row,
      id: alike.length > 1 ? distinctId(row) : row.label,
      key: `${distinctId(row)}\n${twins.length}`,
    }
  })
}

function distinctId({ label, detail }: Pick<RiskRow, 'label' | 'detail'>): string {
  return `${label}\n${detail}`
}

/** The operator accepts a risk as it is told in `detail`. */
interface RiskAck {
  detail: string
  ackedAt: string
  reason?: string
}

/** By the ids of the risks. */
export type RiskAcks = Readonly<Record<string, RiskAck>>

export interface AckedRisk {
  row: RiskRow
  ack: RiskAck
}

export function readRiskAcks(stored: unknown): RiskAcks {
  return Object.fromEntries(
    Object.entries(record(stored)).flatMap(([id, ack]) => {
      if (!isRecord(ack) || typeof ack.detail !== 'string') return []
      const reason = text(ack.reason)
      return [[id, { detail: ack.detail, ackedAt: text(ack.ackedAt), ...(reason && { reason }) }]]
    }),
  )
}

/** The ids that a risk may have had: it changes when others of the same label come or go. */
function idsOf(row: RiskRow): string[] {
  return [row.label, distinctId(row)]
}

function findAck(acks: RiskAcks, row: RiskRow): RiskAck | undefined {
  if (row.severity === 'critical') return undefined
  return idsOf(row)
    .map((id) => acks[id])
    .find((ack) => ack?.detail === row.detail)
}

export function splitRisks(
  rows: readonly RiskRow[],
  acks: RiskAcks,
): { active: RiskRow[]; acked: AckedRisk[] } {
  const acked = rows.flatMap((row) => {
    const ack = findAck(acks, row)
    return ack ? [{ row, ack }] : []
  })
  const active = rows.filter((row) => !findAck(acks, row))
  return { active, acked }
}

export function acknowledgeRisk(
  acks: RiskAcks,
  row: RiskRow,
  reason: string,
  ackedAt: string,
): RiskAcks {
  if (row.severity === 'critical') return acks
  return { ...acks, [row.id]: { detail: row.detail, ackedAt, ...(reason && { reason }) } }
}

export function restoreRisk(acks: RiskAcks, row: RiskRow): RiskAcks {
  return keepAcks(acks, (id, ack) => !idsOf(row).includes(id) || ack.detail !== row.detail)
}

/** An acknowledgement lapses when its risk is gone, is told otherwise or became critical. */
export function dropLapsedAcks(acks: RiskAcks, rows: readonly RiskRow[]): RiskAcks {
  return keepAcks(acks, (id, ack) =>
    rows.some(
      (row) => row.severity !== 'critical' && row.detail === ack.detail && idsOf(row).includes(id),
    ),
  )
}

function keepAcks(acks: RiskAcks, isKept: (id: string, ack: RiskAck) => boolean): RiskAcks {
  const entries = Object.entries(acks)
  const kept = entries.filter(([id, ack]) => isKept(id, ack))
  return kept.length === entries.length ? acks : Object.fromEntries(kept)
}

/** What stands behind the word "clear". */
interface RiskClearCheck {
  label: string
  detail: string
  tone: 'ok' | 'warn' | 'info'
  panel: SecurityPanelId
}

const PHI_CHECK: Record<PhiState, Pick<RiskClearCheck, 'detail' | 'tone'>> = {
  monitored: {
    detail: 'patient-field checks detected in the index store this session',
    tone: 'ok',
  },
  patterns: { detail: 'guard file present, patterns not detected — worth a look', tone: 'warn' },
  'not-monitored': {
    detail: 'no Mind index store on this Core — the check does not apply',
    tone: 'info',
  },
  unknown: { detail: 'no Mind index store on this Core — the check does not apply', tone: 'info' },
}

export function riskClearChecks(
  { credentialSources, releaseIntegrity }: SecurityPosture,
  phiState: PhiState,
): RiskClearCheck[] {
  return [
    ...credentialSources.map(
      ({ label, present, source, path, risk }): RiskClearCheck => ({
        label,
        detail: present ? `present — ${source} · ${path}` : `missing · ${path}`,
        tone: risk === 'ok' ? 'ok' : 'warn',
        panel: 'credentials',
      }),
    ),
    releaseIntegrity.updateFeedConfigured
      ? { label: 'Update feed', detail: 'configured', tone: 'ok', panel: 'release' }
      : {
          label: 'Update feed',
          detail: 'not configured — expected on local unsigned builds',
          tone: 'warn',
          panel: 'release',
        },
    { label: 'PHI index guard', ...PHI_CHECK[phiState], panel: 'phi' },
  ]
}
