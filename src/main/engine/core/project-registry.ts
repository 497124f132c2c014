import { record, records, text } from '../../../shared/values.ts'
import { readJson } from '../../application/storage/files.ts'
import type { EngineFrame } from './frame.ts'

export interface ProjectGroup {
  id: string
  label: string
  /** Lower-case keywords and hints. */
  terms: string[]
}

export interface ProjectRegistry {
  groups: ProjectGroup[]
  /** Null when the registry doesn't speak of clients at all. */
  clients: Record<string, unknown>[] | null
  deliverables: Record<string, unknown>[]
}

export function readProjectRegistry(frame: EngineFrame): ProjectRegistry {
  const file = frame.locate(
    'orrelin-mind/canon/projects/orrelin-os-kelvo/registry.json',
    'kelvo/registry.json',
  )
  const registry = record(readJson(file))
  return {
    groups: Object.entries(record(registry.groups)).map(([id, group]) => readGroup(id, group)),
    clients: registry.clients == null ? null : records(registry.clients),
    deliverables: records(registry.deliverables),
  }
}

function readGroup(id: string, value: unknown): ProjectGroup {
  const group = record(value)
  const terms = [group.keywords, group.hints]
    .flatMap((list) => (Array.isArray(list) ? list : []))
    .filter((term) => typeof term === 'string' && term.trim() !== '')
    .map((term) => term.toLowerCase())
  return { id, label: text(group.label) || id, terms }
}

export function automationRegistryFile(frame: EngineFrame): string {
  return frame.locate('orrelin-mind/AUTOMATIONS.md', 'AUTOMATIONS.md')
}
