import type { TeamMember } from '../../../shared/tasks/types.ts'
import { Select } from '../../widgets/Select.tsx'
import { TextField } from '../../widgets/TextField.tsx'
import { memberLabel } from '../../workbench/team-members.ts'
import type { TeamChatAuthor } from './team-chat.ts'

interface AuthorFieldProps {
  members: readonly TeamMember[]
  author: TeamChatAuthor
  onChoose: (author: TeamChatAuthor) => void
}

const TYPED = 'name:'

/** Says who writes: chosen from the team, or typed when its members aren't known. */
export function AuthorField({ members, author, onChoose }: AuthorFieldProps) {
  if (members.length === 0) {
    return (
      <TextField
        label="Posting as"
        hideLabel
        placeholder="Your name"
        value={author.name}
        onChange={(event) => onChoose({ id: null, name: event.target.value })}
      />
    )
  }

  function choose(value: string): void {
    const member = members.find(({ id }) => id === value)
    onChoose(
      member ? { id: member.id, name: member.name } : { id: null, name: value.slice(TYPED.length) },
    )
  }

  const member =
    members.find(({ id }) => id === author.id) ?? members.find(({ name }) => name === author.name)
  return (
    <Select
      label="Posting as"
      value={member?.id ?? (author.name && TYPED + author.name)}
      onChoose={choose}
    >
      <option value="" disabled>
        Who's posting?
      </option>
      {members.map((each) => (
        <option key={each.id} value={each.id}>
          {memberLabel(each, members)}
        </option>
      ))}
      {author.name && !member && <option value={TYPED + author.name}>{author.name}</option>}
    </Select>
  )
}
