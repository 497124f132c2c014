import type { TeamMember, TenantRecord } from '../../shared/tasks/types.ts'
import { isRecord, record, text } from '../../shared/values.ts'
import { PRIVATE_MODE, writeJson } from '../application/storage/files.ts'
import { withPlainFailure } from '../application/storage/plain-failure.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { setAside } from '../application/storage/set-aside.ts'

/** The local task file. Anyone may have written it, so its rows are judged only when they are used. */
export interface LocalTaskStoreFile {
  version: 1
  tenants: unknown[]
  team: unknown[]
  tasks: unknown[]
}

const PLATFORM_TENANT: TenantRecord = {
  id: 'tenant:orrelin',
  slug: 'orrelin',
  name: 'Orrelin',
  kind: 'platform',
}

/** The agents' seats. People are there only when the file names them. */
export const DEFAULT_MEMBERS: readonly TeamMember[] = [
  { id: 'agent:oskin', name: 'Oskin', role: 'COO - Operations' },
  { id: 'agent:truvo', name: 'Truvo', role: 'CMO - Growth & Copy' },
  { id: 'agent:lumo', name: 'Lumo', role: 'Creative Director' },
  { id: 'agent:penfra', name: 'Penfra', role: 'CFO - Finance' },
  { id: 'agent:ithra', name: 'Ithra', role: 'Compliance Officer' },
  { id: 'agent:ilvo', name: 'Ilvo', role: 'Executive Assistant' },
  { id: 'agent:hadrel', name: 'Hadrel', role: 'Engineering' },
  { id: 'agent:wescot', name: 'Wescot', role: 'Research' },
].map((seat) => ({ ...seat, email: null, user_id: null }))

/**
 * A missing file reads as the default state, a damaged one is set aside first. Every other failure
 * is the caller's: taken for an empty store, a locked file would be replaced by the next change.
 */
export function readState(file: string): LocalTaskStoreFile {
  let contents: string
  try {
    // Years of tasks may fill any file.
    contents = readRegularFileSync(file, Number.POSITIVE_INFINITY).toString('utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return normalizeState({})
    throw error
  }
  const stored = parse(contents)
  if (stored && (stored.tasks === undefined || Array.isArray(stored.tasks))) {
    return normalizeState(stored)
  }
  setAside(file)
  const rest = normalizeState(stored ?? {})
  if (stored) writeState(file, rest)
  return rest
}

export function writeState(file: string, state: LocalTaskStoreFile): void {
  withPlainFailure('The task file of this machine', () => writeJson(file, state, PRIVATE_MODE))
}

function parse(contents: string): Record<string, unknown> | null {
  try {
    const stored: unknown = JSON.parse(contents)
    return isRecord(stored) ? stored : null
  } catch {
    return null
  }
}

/** Keys that this version doesn't know survive a change. */
function normalizeState(stored: Record<string, unknown>): LocalTaskStoreFile {
  const list = (key: keyof LocalTaskStoreFile) => (Array.isArray(stored[key]) ? stored[key] : [])
  const tenants = list('tenants')
  const team = list('team')
  const seated = new Set(team.map((member) => text(record(member).id)))
  return {
    ...stored,
    version: 1,
    tenants: tenants.length ? tenants : [PLATFORM_TENANT],
    team: [...team, ...DEFAULT_MEMBERS.filter(({ id }) => !seated.has(id))],
    tasks: list('tasks'),
  }
}
