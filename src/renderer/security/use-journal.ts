import { useStore } from '../workbench/store.ts'
import { journalOf } from './model/journal.ts'
import { storedJournal } from './stored.ts'
import type { Messages } from './use-messages.ts'

export function useJournal(
  coreRoot: string,
  { announce, showToast }: Pick<Messages, 'announce' | 'showToast'>,
) {
  const journal = journalOf(useStore(storedJournal), coreRoot)
  function clear(): void {
    const { entries } = journal
    storedJournal.change(() => ({ coreRoot, entries: [] }))
    showToast('Posture journal cleared', () =>
      storedJournal.change((now) => {
        const since = journalOf(now, coreRoot).entries
        return { coreRoot, entries: [...entries, ...since] }
      }),
    )
    announce('Posture journal cleared')
  }
  return { journal, clear }
}
