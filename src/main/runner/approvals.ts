import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { ApprovalRecord, ProposedAction } from '../../shared/runner/types.ts'
import { parseRecord, record, records, text, textOrList } from '../../shared/values.ts'
import { readFolder, readText, safeStat } from '../application/storage/files.ts'
import { redact } from '../application/storage/redact.ts'

/** An approval's id names a file and is an argument, where a leading dash would make it an option. */
export function isApprovalId(id: string): boolean {
  return /^[A-Za-z0-9._][A-Za-z0-9._-]{0,199}$/.test(id)
}

interface StoredApproval
  extends Pick<ApprovalRecord, 'status' | 'decidedBy' | 'decidedAt' | 'writtenMs'> {
  /**
   * The id that the record gives itself. Where that isn't its file's name, nobody may decide on what
   * it says: the decision would let another approval through.
   */
  id: string
  /** The record as it was read. */
  said: Record<string, unknown>
}

/** Null when there is no readable record. */
export function readApprovalRecord(folder: string, id: string): StoredApproval | null {
  const file = join(folder, `${id}.json`)
  const writtenMs = safeStat(file)?.mtimeMs ?? 0
  const said = parseRecord(readText(file) ?? '')
  return (
    said && {
      id: text(said.id) || id,
      status: text(said.status),
      decidedBy: text(said.decidedBy),
      decidedAt: text(said.decidedAt),
      writtenMs,
      said,
    }
  )
}

export function revisionOf({ id, said }: StoredApproval): string {
  return createHash('sha256')
    .update(JSON.stringify([id, said]))
    .digest('hex')
}

/** The newest first; what is no record is left out. */
export function readApprovals(folder: string): ApprovalRecord[] {
  return readFolder(folder)
    .filter(({ name }) => name.endsWith('.json'))
    .flatMap(({ name }) => {
      const id = name.slice(0, -'.json'.length)
      const approval = readApprovalRecord(folder, id)
      return approval?.id === id ? [describeApproval(approval)] : []
    })
    .sort((a, b) => compareText(b.createdAt, a.createdAt))
}

function describeApproval(approval: StoredApproval): ApprovalRecord {
  const { said, ...state } = approval
  return {
    ...state,
    automation: text(said.automation),
    agent: text(said.agent),
    gates: textOrList(said.gates),
    createdAt: text(said.createdAt),
    summary: redact(text(said.summary)),
    actions: records(said.actions).map(readProposed),
    revision: revisionOf(approval),
  }
}

/** Nothing that the operator is asked to approve may be left out or look harmless. */
function readProposed({ type, gate, detail }: Record<string, unknown>): ProposedAction {
  const { gated, gateClass } =
    typeof gate === 'string' ? { gated: gate, gateClass: gate } : record(gate)
  return {
    type: text(type),
    gate: { gated: !!gated, gateClass: text(gateClass) },
    detail: redact(detail && typeof detail === 'object' ? JSON.stringify(detail) : text(detail)),
  }
}
