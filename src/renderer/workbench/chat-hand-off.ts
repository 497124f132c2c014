import { record } from '../../shared/values.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { pageState } from '../page-state.ts'
import { sendWindowEvent } from './window-events.ts'

/** How other screens open a room of the chat, and bring a brief for its agent along. */

const PENDING_ROOM_KEY = 'orrelin.chat.pendingRoom'
const WORK_HANDOFF_KEY = 'orrelin.chat.workHandoff.v1'
const WORK_HANDOFF_TTL_MS = 120_000

/** Selects a room in every open chat, else in the next one to open. Doesn't open a chat by itself. */
export function openChatRoom(room: string): void {
  pageState.write(PENDING_ROOM_KEY, room)
  sendWindowEvent('orrelin:open-chat-room', { room })
}

/** The room of all seats, whichever room the chat showed last. */
export function openBoardroom(navigate: (view: 'boardroom') => void): void {
  openChatRoom('boardroom')
  navigate('boardroom')
}

/** The room that the next chat to open begins with. Null for none. */
export const pendingChatRoom = () => pageState.read(PENDING_ROOM_KEY)

/** Called once a chat has opened the room. */
export const forgetPendingChatRoom = () => pageState.remove(PENDING_ROOM_KEY)

interface WorkBrief {
  text: string
  /** Whether the operator wrote it: then a later brief is added to it, in place of replacing it. */
  isTyped: boolean
}

/** Leaves a brief for the composer of the agent's room, from where the operator sends it. */
export function storeWorkHandoff(
  agentId: string,
  workspaceId: string | null | undefined,
  brief: string,
  { isTyped = false } = {},
): void {
  const handoff = { agentId, workspaceId: workspaceId ?? null, brief, isTyped, ts: Date.now() }
  pageState.write(WORK_HANDOFF_KEY, JSON.stringify(handoff))
}

/** A brief is taken once, by the room it is for. */
export function takeWorkHandoffBrief(
  agentId: string,
  workspaceId: string | null | undefined,
): WorkBrief | null {
  const stored = pageState.read(WORK_HANDOFF_KEY)
  if (!stored) return null
  const handoff = parseHandoff(stored)
  const isForOther =
    handoff &&
    (handoff.agentId !== agentId ||
      (handoff.workspaceId || BUILTIN_ID) !== (workspaceId || BUILTIN_ID))
  if (isForOther) return null
  pageState.remove(WORK_HANDOFF_KEY)
  return handoff && { text: handoff.brief, isTyped: handoff.isTyped }
}

/** Null for a brief that is damaged or too old. */
function parseHandoff(stored: string) {
  try {
    const { agentId, workspaceId, brief, isTyped, ts } = record(JSON.parse(stored))
    const isValid = typeof brief === 'string' && brief.trim() !== '' && typeof ts === 'number'
    return isValid && Date.now() - ts <= WORK_HANDOFF_TTL_MS
      ? { agentId, workspaceId, brief, isTyped: isTyped === true }
      : null
  } catch {
    return null
  }
}
