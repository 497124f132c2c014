import { pageState } from '../page-state.ts'

/** Forgets what was said, chosen and begun in the chats of a workspace. */
export function forgetChats(workspaceId: string): void {
  const keys = pageState
    .keys()
    .filter((key) => key.startsWith('orrelin.chat.') && `${key}.`.includes(`.${workspaceId}.`))
  for (const key of keys) pageState.remove(key)
}
