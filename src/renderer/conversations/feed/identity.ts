import { findPersona, personaTextColor } from '../../personas/find-persona.ts'
import { initialsOf } from '../../personas/initials.ts'

/** How the author of a post is shown. */
export interface BoardroomIdentity {
  /** The name. */
  label: string
  role: string
  color: string
  portrait?: string
  initials: string
}

const OPERATOR = /dovan|you/i

export function resolveBoardroomIdentity(name = '', role = ''): BoardroomIdentity {
  const persona = findPersona(name)
  if (persona) {
    const { name: label, portrait, initials } = persona
    const color = personaTextColor(persona.id)
    return { label, role: role || persona.role, color, portrait, initials }
  }
  const label = name.trim() || 'Board'
  const isOperator = OPERATOR.test(label)
  return {
    label,
    role: role || (isOperator ? 'You' : 'Boardroom'),
    color: isOperator ? '#53d6b1' : colorOfName(label),
    initials: initialsOf(label) || 'B',
  }
}

/** Always the same for a name, and light enough for a dark ground. */
function colorOfName(name: string): string {
  const hue = [...name].reduce((sum, character) => (sum * 31 + character.charCodeAt(0)) % 360, 0)
  return `hsl(${hue} 42% 64%)`
}
