/*
 * Turns the status file of the Core's daily sweep into a record of fixed shape, in which a field
 * of the wrong kind falls back to a default without spoiling the others.
 */
import type { DailyAudit } from '../../shared/security/types.ts'
import { isRecord, record, text } from '../../shared/values.ts'
import { readJsonRecord } from '../application/storage/files.ts'

/**
 * Counted before entries that are no records are dropped, so fewer may be shown: of twelve risks
 * whose first is null, seven remain.
 */
const RISKS_SHOWN = 8

/** Null while the Core's daily sweep has left no status that can be read. */
export function readDailyAudit(file: string): DailyAudit | null {
  const status = readJsonRecord(file)
  if (!status) return null
  const { topRisks, checkErrors } = status
  // `Number` gives NaN for a text such as "x", and `|| 0` turns that into 0 as well.
  return {
    status: text(status.status) || 'unknown',
    worstSeverity: text(status.worstSeverity) || 'none',
    totalFindings: Number(status.totalFindings) || 0,
    counts: Object.fromEntries(
      Object.entries(record(status.counts)).map(([severity, count]) => [
        severity,
        Number(count) || 0,
      ]),
    ),
    generatedAt: text(status.generatedAt) || null,
    deliveredAt: text(status.deliveredAt) || null,
    secretScanner: text(status.secretScanner) || null,
    reportPath: text(status.reportPath) || null,
    topRisks: (Array.isArray(topRisks) ? topRisks : [])
      .slice(0, RISKS_SHOWN)
      .filter(isRecord)
      .map(({ severity, title, check }) => ({
        severity: text(severity),
        title: text(title),
        check: text(check),
      })),
    checkErrors: Array.isArray(checkErrors) ? checkErrors : [],
    dryRun: !!status.dryRun,
  }
}
