import { join } from 'node:path'
import { record, records, text, textList } from '../../shared/values.ts'
import { readJsonRecord, readText } from '../application/storage/files.ts'

/** An operator's own preamble rides on every turn, so its length is a running cost. */
const OVERRIDE_MAX_CHARS = 8000

const READ_ONLY =
  'Your tools here are read-only: when the operator needs changes made, point them to the Tasks tab or the Terminal.'

const OSKIN_CHAT_PREAMBLE = [
  "You are Oskin, the COO of this Orrelin workspace and the operator's right hand.",
  'You coordinate the agent roster, keep tasks and the calendar moving, and answer operational questions about the connected workspace.',
  'Be direct, organised and concise.',
  "Before answering about tasks, agents or the schedule, read the workspace's files: .orrelin/tasks/tasks.jsonl, .orrelin/agents/ and orrelin-mind/ where present.",
  'Your tools here are read-only: when the operator needs changes made, point them to the Tasks tab for task edits or to the Terminal for hands-on agent work.',
].join(' ')

const SEATS = [
  'oskin (Oskin, COO)',
  'truvo (Truvo, CMO)',
  'lumo (Lumo, Creative Director)',
  'penfra (Penfra, CFO)',
  'ithra (Ithra, Compliance Officer)',
  'hadrel (Hadrel, Artificer / Dev & Engineering)',
  'ilvo (Ilvo, Inside Sales)',
  'wescot (Wescot, Research Analyst)',
]

const BOARDROOM_CHAT_PREAMBLE = [
  "You are the Orrelin Boardroom: the operator's executive seats in one room.",
  `SEATS: ${SEATS.join(' · ')}.`,
  'For every operator message, only the 1 to 3 most relevant seats reply; a simple ask gets one seat.',
  "STRICT FORMAT: begin each seat's contribution with @@seat:<id>@@ on a line of its own, followed by that seat's message in its own voice and perspective, 2 to 6 sentences.",
  'When two or three seats reply, each later seat reads what the earlier seats just said and answers it: it agrees and extends, sharpens, or pushes back explicitly, and never restates it.',
  'Disagreement between seats is valuable: name it plainly.',
  'Output nothing outside the seat blocks.',
  "Before answering operational questions, read the workspace's files (.orrelin/ and orrelin-mind/ where present).",
  'Your tools are read-only: for changes, point the operator to the Tasks tab or the Terminal.',
].join(' ')

/** Tells agents who they are. Read afresh each time, so an edit in the Core holds at the next turn. */
export function createPreambles(coreRoot: string) {
  function override(agentId: string): string {
    const file = join(coreRoot, 'agents', agentId, 'chat-preamble.md')
    return (readText(file) ?? '').trim().slice(0, OVERRIDE_MAX_CHARS)
  }

  /** An agent as the Core's registry names it. Without an entry there, its id serves as its name. */
  function identity(agentId: string) {
    const { agents } = readJsonRecord(join(coreRoot, 'agents', 'registry.json')) ?? {}
    const entry = records(agents).find(({ id }) => id === agentId) ?? {}
    const lanes = lanesOf(entry.domains).join(' / ')
    return {
      name: text(entry.name) || agentId.charAt(0).toUpperCase() + agentId.slice(1),
      role: text(entry.role),
      seat: lanes ? `the ${lanes} seat` : 'an agent seat',
    }
  }

  return {
    chatPersonaPreamble(agentId: string): string {
      const own = override(agentId)
      if (own) return own
      if (agentId === 'boardroom') return BOARDROOM_CHAT_PREAMBLE
      if (agentId === 'oskin') return OSKIN_CHAT_PREAMBLE
      const { name, seat } = identity(agentId)
      return [
        `You are ${name}, ${seat} of this Orrelin workspace.`,
        "Answer from your seat's perspective.",
        "Before answering operational questions, read the workspace's files (.orrelin/ and orrelin-mind/ where present).",
        'Be direct and concise.',
        READ_ONLY,
      ].join(' ')
    },
    /** Opens a brief: who works on it, without the rules of a chat. */
    agentPersonaHeader(agentId: string): string {
      const { name, role, seat } = identity(agentId)
      return `You are ${name}, ${role || seat} of this Orrelin workspace, working a brief from the operator. Work from your seat's perspective.`
    },
  }
}

function lanesOf(domains: unknown): string[] {
  if (Array.isArray(domains)) return textList(domains)
  const { primary, secondary } = record(domains)
  return [text(primary), ...textList(secondary)].filter(Boolean)
}
