import { freeId, slugifyAutomationId } from '../../../shared/automations/ids.ts'
import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import { nameKey } from '../../../shared/hyphenate.ts'

export type KnownDraft = Pick<WorkspaceAutomation, 'id' | 'name'>

/**
 * The id that a name gives, taken or not. Ids hold only a to z and digits: names that differ in
 * other letters are told apart by a number. Empty for a name without a letter or digit.
 */
export function newDraftId(name: string, drafts: readonly KnownDraft[]): string {
  const key = nameKey(name)
  const natural = slugifyAutomationId(name) || (key && 'automation')
  const holder = drafts.find(({ id }) => id === natural)
  if (isPlain(key) && isPlain(holder?.name ?? '')) return natural
  const namesake = drafts.find((draft) => nameKey(draft.name) === key)
  return namesake?.id ?? freeId(natural, new Set(drafts.map(({ id }) => id)))
}

function isPlain(name: string): boolean {
  return !/[^\p{ASCII}]/u.test(name)
}
