import type { MindAgent } from '../../shared/agents/mind.ts'
import { isRecord, record, records, text, textList } from '../../shared/values.ts'
import { agentRegistry, requireCore } from '../application/core/resolve-core.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'

export type AgentRegistryEntry = Omit<MindAgent, 'mind'>

/** The Core's registry of agents. Fails when it can't be read. */
export function readRegistry(coreRoot: string): Record<string, unknown> {
  requireCore(coreRoot)
  return record(JSON.parse(readRegularFileSync(agentRegistry(coreRoot)).toString('utf8')))
}

export function registeredAgents(registry: Record<string, unknown>): AgentRegistryEntry[] {
  return records(registry.agents).map(readAgent)
}

/**
 * People and agents edit the registry by hand, and pages draw its texts: a known field that holds
 * something else becomes text. Unknown fields pass as they are.
 */
export function withTexts<Field extends string>(
  entry: Record<string, unknown>,
  fields: readonly Field[],
): Record<string, unknown> & Record<Field, string> {
  const texts = fields.map((field) => [field, words(entry[field])])
  return { ...entry, ...Object.fromEntries(texts) }
}

function words(value: unknown): string {
  return Array.isArray(value) ? textList(value).join(', ') : text(value)
}

const OPTIONAL_TEXTS = ['color', 'status', 'role', 'reportsTo', 'owns']

function readAgent(entry: Record<string, unknown>): AgentRegistryEntry {
  const { domains, manages } = entry
  const { id, name, ...rest } = withTexts(entry, ['id', 'name'])
  return {
    id,
    name: name || id,
    ...withTexts(
      rest,
      OPTIONAL_TEXTS.filter((field) => field in rest),
    ),
    ...('manages' in entry && { manages: textList(manages) }),
    ...(isRecord(domains) && { domains: withTexts(domains, ['primary']) }),
  }
}
