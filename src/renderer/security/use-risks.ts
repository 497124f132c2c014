import { useMemo } from 'react'
import type { SecurityPosture } from '../../shared/security/types.ts'
import { useStore } from '../workbench/store.ts'
import { acknowledgeRisk, type RiskRow, restoreRisk, riskRows, splitRisks } from './model/risks.ts'
import { storedRiskAcks } from './stored.ts'
import type { Messages } from './use-messages.ts'

const undo = (run: () => void) => ({ action: { label: 'Undo', run } })

/** The risks of the posture, and those among them that the operator accepts. */
export function useRisks(
  posture: SecurityPosture | null,
  { showToast }: Pick<Messages, 'showToast'>,
) {
  const acks = useStore(storedRiskAcks)
  const { active, acked } = useMemo(
    () => splitRisks(posture ? riskRows(posture) : [], acks),
    [posture, acks],
  )
  const accept = (row: RiskRow, reason = '') =>
    storedRiskAcks.change((now) => acknowledgeRisk(now, row, reason, new Date().toISOString()))
  const takeBack = (row: RiskRow) => storedRiskAcks.change((now) => restoreRisk(now, row))

  return {
    active,
    acked,
    onAcknowledge(row: RiskRow, reason: string): void {
      accept(row, reason)
      showToast(
        `Acknowledged “${row.label}”`,
        'ok',
        undo(() => takeBack(row)),
      )
    },
    onRestore(row: RiskRow): void {
      const reason = acked.find((each) => each.row === row)?.ack.reason
      takeBack(row)
      showToast(
        `Restored “${row.label}”`,
        'ok',
        undo(() => accept(row, reason)),
      )
    },
  }
}
