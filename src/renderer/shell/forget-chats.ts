import { pageState } from '../page-state.ts'

const OF_WORKSPACES = /^orrelin(\.chat|-os\.note-draft)\./

/** Forgets what was said, chosen and begun in the chats of a workspace, and its unsaved note. */
export function clearWorkspaceChatStorage(workspaceId: string): void {
  const keys = pageState
    .keys()
    .filter((key) => OF_WORKSPACES.test(key) && `${key}.`.includes(`.${workspaceId}.`))
  for (const key of keys) pageState.remove(key)
}
