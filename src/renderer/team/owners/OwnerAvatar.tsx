import { initialsOf } from '../../personas/initials.ts'
import { PersonaAvatar } from '../../personas/PersonaAvatar.tsx'
import type { TeamOwner } from './merge-owners.ts'

const DEFAULT_COLOR = '#53d6b1'

export function TeamOwnerAvatar({ owner, size }: { owner: TeamOwner; size: number }) {
  const { label, persona } = owner
  const color = owner.color || DEFAULT_COLOR
  return (
    <PersonaAvatar
      persona={persona ?? { name: label, color, initials: initialsOf(label) || '?' }}
      size={size}
    />
  )
}
