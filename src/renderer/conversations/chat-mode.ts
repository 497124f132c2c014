import { pageState } from '../page-state.ts'

/** Quick replies, or work in a session of its own. */
export type ChatMode = 'consult' | 'work'

export function chatModeKey(workspaceId: string | undefined, personaId: string): string {
  return `orrelin.chat.mode.v1.${workspaceId || 'core'}.${personaId}`
}

export function readChatMode(key: string): ChatMode {
  return pageState.read(key) === 'work' ? 'work' : 'consult'
}
