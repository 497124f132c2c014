import type { SecurityPosture } from '../../../shared/security/types.ts'

/** How a status is known. */
export const PROVENANCE_KINDS = ['measured', 'asserted', 'not-monitored'] as const
export type Provenance = (typeof PROVENANCE_KINDS)[number]
export type ProvenanceCounts = Record<Provenance, number>

export function provenanceStateLabel(state: string): string {
  return state === 'not-monitored' ? 'not monitored' : state
}

export const PROVENANCE_DESCRIPTIONS: Readonly<Record<Provenance, string>> = {
  measured: 'Measured — this value comes from a runtime check this session.',
  asserted: 'Design assertion — not live-measured by this app.',
  'not-monitored': 'Not monitored — this check does not run on this Core.',
}

export const NETWORK_MONITOR_NOTE =
  'A future network monitor would upgrade Local First and Telemetry to measured — until then they stay design assertions.'

/** Whether the Core's index keeps patients' health information out. */
export type PhiState = 'monitored' | 'patterns' | 'not-monitored' | 'unknown'

export function phiStateOf(posture: SecurityPosture | null): PhiState {
  const guard = posture?.phiIndexGuard
  if (!guard) return 'unknown'
  if (!guard.present) return 'not-monitored'
  return guard.checksPatientFields ? 'monitored' : 'patterns'
}

const ASSERTED_CHECKS = [
  'Local First',
  'Telemetry',
  'Hidden network calls',
  'Node integration',
  'Context isolation',
  'External navigation',
  'Audit schedule claim',
]
const MEASURED_CHECKS = [
  'Update feed',
  'Package audit script',
  'Signing preflight script',
  'Audit log rows',
]

/** How much of what the page tells is measured. Only the guard of the index may not be monitored. */
export function countCoverage(credentialProbes: number, phiState: PhiState): ProvenanceCounts {
  const isGuardRead = phiState === 'monitored' || phiState === 'patterns'
  return {
    measured: MEASURED_CHECKS.length + credentialProbes + (isGuardRead ? 1 : 0),
    asserted: ASSERTED_CHECKS.length,
    'not-monitored': isGuardRead ? 0 : 1,
  }
}
