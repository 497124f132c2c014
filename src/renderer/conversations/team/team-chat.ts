import { TEAM_ROOM_ID, type TeamChatMessage } from '../../../shared/team/chat.ts'
import { record, text } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'
import { pageState } from '../../page-state.ts'

const MESSAGES = 200
const TEAM_CHAT_AUTHOR_KEY = 'orrelin.chat.author.v1'

/** Who writes here: a member of the team, or a typed name. */
export interface TeamChatAuthor {
  id: string | null
  name: string
}

export function listTeamMessages() {
  return kelvoOS.chatTeamList(TEAM_ROOM_ID, MESSAGES)
}

export async function postTeamMessage(author: TeamChatAuthor, body: string): Promise<void> {
  const input = { body, authorId: author.id, authorName: author.name }
  const answer = await kelvoOS.chatTeamPost(TEAM_ROOM_ID, input)
  if (!answer.ok) throw new Error(answer.error || 'post failed')
}

/** Goes by ids where there are two, since members may share a name. A typed name has no id. */
export function isOwnMessage(message: TeamChatMessage, author: TeamChatAuthor): boolean {
  const { author_id, author_name } = message
  return author_id && author.id ? author_id === author.id : author_name === author.name
}

/** Tells people from agents: without a shared database, the team's list holds agents alone. */
export function isPerson({ id }: Pick<TeamChatAuthor, 'id'>): boolean {
  return !id?.startsWith('agent:')
}

export function loadTeamChatAuthor(): TeamChatAuthor {
  try {
    const { id, name } = record(JSON.parse(pageState.read(TEAM_CHAT_AUTHOR_KEY) ?? 'null'))
    const author = { id: text(id) || null, name: text(name) }
    if (isPerson(author)) return author
  } catch {
    // A damaged record counts as none.
  }
  return { id: null, name: '' }
}

export function saveTeamChatAuthor(author: TeamChatAuthor): void {
  pageState.write(TEAM_CHAT_AUTHOR_KEY, JSON.stringify(author))
}

/** The time alone says enough of a message of today. */
export function formatTeamMessageTime(createdAt: string, today: string): string {
  const date = new Date(createdAt)
  if (Number.isNaN(date.getTime())) return ''
  const time = date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
  if (date.toDateString() === today) return time
  return `${date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' })} ${time}`
}
