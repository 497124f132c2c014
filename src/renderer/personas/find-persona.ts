import { AGENT_PERSONAS } from './catalogue.ts'
import type { PersonaCatalogEntry } from './persona.ts'

type PersonaField = 'id' | 'name' | 'aliases'

/** First match in catalogue order, whatever the letter case. Former names still find their persona. */
export function findPersona(
  text: string | null | undefined,
  fields: readonly PersonaField[] = ['id', 'name', 'aliases'],
): PersonaCatalogEntry | undefined {
  const wanted = text?.trim().toLowerCase()
  if (!wanted) return undefined
  return AGENT_PERSONAS.find((persona) =>
    fields.some((field) => [persona[field]].flat().some((name) => name.toLowerCase() === wanted)),
  )
}

/** A persona's colour as text on a dark ground. Agents that only the Core knows get the muted one. */
export function personaTextColor(id: string): string {
  const persona = findPersona(id, ['id'])
  return persona ? `var(--persona-${persona.id})` : 'var(--text-muted)'
}
