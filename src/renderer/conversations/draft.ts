import { createTypedText, type TypedText } from '../workbench/typed-text.ts'

/** What is being written to a room. */
export function createDraft(
  storage: Parameters<typeof createTypedText>[0],
  workspaceId: string | undefined,
  room: string,
): TypedText {
  return createTypedText(storage, `orrelin.chat.draft.v1.${workspaceId || 'core'}.${room}`)
}
