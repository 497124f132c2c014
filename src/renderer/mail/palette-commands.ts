import { searchForm } from '../../shared/search-form.ts'
import { MAIL_SPLITS } from './splits.ts'
import type { MailHubState } from './use-mail-hub.ts'

export interface MailPaletteCommand {
  id: string
  label: string
  /** Shown as a key cap. */
  keys?: string
  /** Why it can't be run now. */
  hint?: string
  run: () => void
}

/** Whether the text holds every character of the query in its order, blanks aside. */
export function matchesPaletteQuery(query: string, text: string): boolean {
  const rest = searchForm(text)
  let place = 0
  for (const character of searchForm(query).replaceAll(/\s/g, '')) {
    const found = rest.indexOf(character, place)
    if (found < 0) return false
    place = found + character.length
  }
  return true
}

export function mailPaletteCommands(hub: MailHubState): MailPaletteCommand[] {
  const { actions, mailbox } = hub
  const command = (id: string, label: string, keys: string | undefined, run: () => void) => ({
    id,
    label,
    keys,
    run,
  })
  const triageHint = hub.isSearching
    ? 'Works on a split, not search results'
    : 'Needs 5+ threads in the split'
  return [
    command('archive', 'Archive', 'e', actions.onArchive),
    command('trash', 'Move to trash', '#', actions.onTrash),
    command('toggle-read', 'Toggle read / unread', 'u', actions.onToggleUnread),
    command('toggle-star', 'Toggle star', 's', actions.onToggleStar),
    command('select', 'Toggle select', 'x', actions.onToggleSelect),
    command('undo', 'Undo last action', 'z', actions.onUndo),
    command('reply', 'Reply', 'r', actions.onReply),
    command('compose', 'Compose new', 'c', actions.onCompose),
    command('open', 'Open thread', '↵ / o', hub.openPane),
    ...MAIL_SPLITS.map(({ id, label }, index) =>
      command(`split-${id}`, `Go to ${label}`, String(index + 1), () => hub.goToSplit(id)),
    ),
    command('vip', 'Add or remove sender from VIP', '⇧V', actions.onToggleVip),
    command('search', 'Focus search', '/', actions.onFocusSearch),
    command('sync', 'Sync now', undefined, () => void mailbox.syncNow()),
    command('sync-full', 'Full sync (90 days)', undefined, () => void mailbox.syncNow(true)),
    {
      ...command('ai-summarize', 'Summarize thread with Oskin', '⇧S', actions.onSummarize),
      hint: hub.openThread ? undefined : 'Open a thread first',
    },
    {
      ...command('ai-triage', 'Suggest triage with Oskin', '⇧T', actions.onTriageSuggest),
      hint: hub.canSuggestTriage ? undefined : triageHint,
    },
    {
      ...command('ai-draft', 'Draft reply with Oskin', undefined, hub.draftReply),
      hint: hub.cursor === null ? 'Select a thread first' : undefined,
    },
  ]
}
