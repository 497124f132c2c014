import { AGENT_PERSONAS } from '../personas/catalogue.ts'
import boardroomPortrait from '../personas/portraits/boardroom.svg'

/** How a room, or who speaks in it, is drawn. */
export interface ChatRoomDescriptor {
  id: string
  name: string
  /** A seat's role, or what another room is about. */
  subtitle: string
  color: string
  initials: string
  portrait?: string
  bio?: string
  /** What one could ask there. */
  suggestions?: readonly string[]
}

export const CHAT_STARTER_PROMPTS = [
  'What do you own in this workspace?',
  'What should I hand you this week?',
  'What is this workspace?',
]

const OSKIN_ROOM_SUGGESTIONS = [
  'What should I focus on today?',
  'Which agents do I have and what do they own?',
  'What is this workspace?',
]

export const BOARDROOM_ROOM = {
  id: 'boardroom',
  name: 'Boardroom',
  subtitle: 'All seats, one room',
  color: '#34a98a',
  initials: 'B',
  portrait: boardroomPortrait,
  bio: 'The executive seats in one voice: synthesized reads on operational questions, with disagreements between seats named instead of smoothed over.',
  suggestions: [
    "Give me the board's read on my top priority",
    "Where would the seats disagree on this week's plan?",
    'What is this workspace?',
  ],
}

const FEED_ROOM: ChatRoomDescriptor = {
  id: 'feed',
  name: 'Feed',
  subtitle: 'Agent posts',
  color: '#c678ff',
  initials: 'F',
}

const TEAM_ROOM: ChatRoomDescriptor = {
  id: 'team',
  name: 'Team',
  subtitle: 'The humans',
  color: '#4cc9f0',
  initials: 'T',
}

const HISTORY_ROOM: ChatRoomDescriptor = {
  id: 'history',
  name: 'History',
  subtitle: 'Saved sessions',
  color: '#9aa1aa',
  initials: 'H',
}

/** The seats at the top of the list: operations, which knows where everything is, then research. */
const FIRST_SEATS = ['oskin', 'wescot']

export const PERSONA_ROOMS: readonly ChatRoomDescriptor[] = AGENT_PERSONAS.map(
  ({ id, name, role, color, initials, portrait, bio }) => ({
    ...{ id, name, subtitle: role, color, initials, portrait, bio },
    suggestions: id === 'oskin' ? OSKIN_ROOM_SUGGESTIONS : undefined,
  }),
).toSorted((a, b) => personaSeatRank(a.id) - personaSeatRank(b.id))

function personaSeatRank(id: string): number {
  const rank = FIRST_SEATS.indexOf(id)
  return rank < 0 ? FIRST_SEATS.length : rank
}

/** The ids of rooms that are the same in every workspace. */
export const SHARED_ROOMS: ReadonlySet<string> = new Set(
  [FEED_ROOM, TEAM_ROOM, HISTORY_ROOM].map(({ id }) => id),
)

/** All rooms, in the groups and the order of the list at the left. */
export const ROOM_GROUPS: readonly (readonly ChatRoomDescriptor[])[] = [
  [BOARDROOM_ROOM, FEED_ROOM, TEAM_ROOM],
  PERSONA_ROOMS,
  [HISTORY_ROOM],
]

export function isKnownChatRoom(id: string): boolean {
  return ROOM_GROUPS.flat().some((room) => room.id === id)
}

/** Null when no seat has this id. */
export function seatDescriptor(id: string | null): ChatRoomDescriptor | null {
  return PERSONA_ROOMS.find((seat) => seat.id === id) ?? null
}
