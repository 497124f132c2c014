import type { MindAgent } from '../../../shared/agents/mind.ts'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { REGISTRY_PORTRAIT_URLS } from '../../personas/portraits.ts'

export interface RosterAgent extends PersonaCatalogEntry {
  /** Only the Core's registry knows it. */
  registryOnly?: true
}

const DEFAULT_COLOR = '#34a98a'

export function buildRegistryOnlyPersona({
  id,
  name,
  role,
  color: ownColor,
  owns,
}: MindAgent): RosterAgent {
  const color = ownColor || DEFAULT_COLOR
  const words = (name || id).split(/\s+/).filter(Boolean)
  const initials = words.slice(0, 2).map((word) => word.charAt(0).toUpperCase())
  return {
    id,
    name: name || id || 'Unnamed agent',
    role: role || 'Agent',
    series: 'Your Core registry',
    color,
    gradient: `linear-gradient(135deg, ${color} 0%, #101418 100%)`,
    initials: initials.join('') || '?',
    portrait: REGISTRY_PORTRAIT_URLS.get(id) ?? '',
    aliases: [],
    bio: owns || "Registered in your Core's agents/registry.json.",
    integrations: [],
    skills: [],
    questions: [],
    registryOnly: true,
  }
}

/** The eight agents of the catalogue, then those that only the Core's registry has. */
export function buildRoster(registry: readonly MindAgent[]): RosterAgent[] {
  const roster = new Map<string, RosterAgent>(
    AGENT_PERSONAS.map((persona) => [persona.id, persona]),
  )
  for (const agent of registry) {
    if (!roster.has(agent.id)) roster.set(agent.id, buildRegistryOnlyPersona(agent))
  }
  return [...roster.values()]
}
