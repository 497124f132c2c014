interface PersonaIntegration {
  id: string
  label: string
  description: string
}

interface PersonaSkill {
  id: string
  label: string
  version: string
  schedule: string
}

export interface PersonaQuestion {
  id: string
  label: string
  kind: 'select' | 'text'
  options?: readonly string[]
  hint?: string
}

/** Screens build records of this shape too, for agents that only the Core's registry knows. */
export interface PersonaCatalogEntry {
  id: string
  name: string
  role: string
  series: string
  color: string
  gradient: string
  initials: string
  portrait: string
  aliases: readonly string[]
  bio: string
  integrations: readonly PersonaIntegration[]
  skills: readonly PersonaSkill[]
  questions: readonly PersonaQuestion[]
}
