import { useStore } from '../workbench/store.ts'
import { journalOf } from './model/journal.ts'
import { storedJournal } from './stored.ts'
import type { Messages } from './use-messages.ts'

export function useJournal(coreRoot: string, { showToast }: Pick<Messages, 'showToast'>) {
  const journal = journalOf(useStore(storedJournal), coreRoot)
  function clear(): void {
    const { entries } = journal
    storedJournal.change(() => ({ coreRoot, entries: [] }))
    const undo = () =>
      storedJournal.change((now) => {
        const since = journalOf(now, coreRoot).entries
        return { coreRoot, entries: [...entries, ...since] }
      })
    showToast('Posture journal cleared', 'ok', { action: { label: 'Undo', run: undo } })
  }
  return { journal, clear }
}
