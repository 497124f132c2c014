import { isGone } from '../../../shared/failure.ts'
import type { TextFileRead } from '../../../shared/files/types.ts'
import { countTableLines, writtenPurposes } from '../../../shared/schedules/registry-table.ts'
import { kelvoOS } from '../../bridge.ts'

export function defaultRegistryPath(coreRoot: string): string {
  return `${coreRoot.replace(/\/$/, '')}/orrelin-mind/AUTOMATIONS.md`
}

/** Reads the registry that the Core's schedule comes from: in `orrelin-mind`, else at the Core's top. */
export async function readRegistry(coreRoot: string): Promise<TextFileRead> {
  try {
    return await kelvoOS.readFile(defaultRegistryPath(coreRoot))
  } catch (error) {
    if (!isGone(error)) throw error
    return kelvoOS.readFile(`${coreRoot}/AUTOMATIONS.md`)
  }
}

/** A purpose with the backticks around its command, which a schedule leaves out. */
export async function findWrittenPurpose(coreRoot: string, purpose: string): Promise<string> {
  const registry = await readRegistry(coreRoot).catch(() => null)
  return writtenPurposes(registry?.content).get(purpose) ?? purpose
}

export interface RegistryProbe {
  found: boolean
  /** Lines that look like rows of a table, whether they hold jobs or not. */
  tableLines: number
}

/** Names the request that looks why the schedule is empty. */
export function probeKey(coreRoot: string): string[] {
  return ['automations-registry', coreRoot]
}

export async function probeRegistry(coreRoot: string): Promise<RegistryProbe> {
  try {
    const { content } = await readRegistry(coreRoot)
    return { found: true, tableLines: countTableLines(content) }
  } catch {
    return { found: false, tableLines: 0 }
  }
}
