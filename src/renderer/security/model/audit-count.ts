/** How many rows the command log has, and how sure that is. */
export interface AuditRowCount {
  value: string
  note: string | null
  sentence: string
  hasRows: boolean
}

export interface LogWindow {
  count: number
  /** There may be more. */
  capped: boolean
}

const FULL_LOG_ROWS = 80
const POSTURE_ROWS = 20
const SNAPSHOT_ROWS = 30

export function logWindow(count: number): LogWindow {
  return { count, capped: count >= FULL_LOG_ROWS }
}

interface AuditRowSources {
  /** Every line of the log, counted. */
  total: number | null
  fullLog: LogWindow | null
  /** The rows in the part of the log that the posture looked at. */
  windowed: number | null
  snapshotTail: number
}

export function describeAuditRowCount(sources: AuditRowSources): AuditRowCount {
  const { total, fullLog, windowed, snapshotTail } = sources
  const seen = Math.max(windowed ?? 0, fullLog?.count ?? 0, snapshotTail)
  if (total !== null && total >= seen) {
    const sentence = `${total} — exact line count of the redacted command log`
    return { value: String(total), note: 'full log', sentence, hasRows: total > 0 }
  }
  if (fullLog && fullLog.count >= (windowed ?? 0)) {
    if (fullLog.capped) return atLeast(FULL_LOG_ROWS, 'an 80-row tail of the redacted log')
    const { count } = fullLog
    const sentence = `${count} — the whole redacted log fit inside the 80-row tail at the last full-log load`
    return { value: String(count), note: 'full-log read', sentence, hasRows: count > 0 }
  }
  if (windowed !== null) {
    return windowed >= POSTURE_ROWS
      ? atLeast(POSTURE_ROWS, 'a 20-row tail of the redacted log')
      : exactly(windowed, 'the redacted command log')
  }
  return snapshotTail >= SNAPSHOT_ROWS
    ? atLeast(SNAPSHOT_ROWS, 'the snapshot’s 30-row tail of the redacted log')
    : exactly(snapshotTail, 'the snapshot’s tail of the redacted log')
}

function atLeast(rows: number, source: string): AuditRowCount {
  const sentence = `at least ${rows} — counted from ${source}`
  return { value: `${rows}+`, note: 'tail window', sentence, hasRows: true }
}

function exactly(rows: number, source: string): AuditRowCount {
  const sentence = `${rows} — counted from ${source}`
  return { value: String(rows), note: null, sentence, hasRows: rows > 0 }
}
