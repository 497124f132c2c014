import { useMemo, useState } from 'react'
import { tasksDateKey } from '../../../shared/tasks/pacific-dates.ts'
import { kelvoOS } from '../../bridge.ts'
import { useIsCoreAway } from '../../workbench/core-connection.ts'
import { useWorkbench } from '../../workbench/dock-context.ts'
import { useStore } from '../../workbench/store.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import { findSuggestedTaskNow } from './find-suggested-task.ts'
import {
  type SnoozeLength,
  snoozeEnd,
  sortSuggestions,
  type TriageSuggestion,
  taskOfSuggestion,
  triageSuggestions,
} from './suggestions.ts'
import { capTriageStates, storedTriage, type TriageSuggestionState } from './triage-states.ts'

const MOST_RECEIPTS = 6
const UNDO_MS = 6000

/** Problems of the Core as candidates for tasks, and what the operator decides about them. */
export function useTriage({ tasks, load, addTask }: TaskQueue, announce: Say) {
  const isCoreAway = useIsCoreAway()
  const suggestions = useWorkbench(({ snapshot }) =>
    triageSuggestions(isCoreAway ? null : snapshot, tasksDateKey()),
  )
  const states = useStore(storedTriage)
  const [receipts, setReceipts] = useState<readonly { id: string; title: string }[]>([])
  const sorted = useMemo(
    () => sortSuggestions(suggestions, states, tasks),
    [suggestions, states, tasks],
  )

  function decide(id: string, decision: Omit<TriageSuggestionState, 'at'>): void {
    const at = new Date().toISOString()
    storedTriage.change((before) => capTriageStates({ ...before, [id]: { ...decision, at } }))
  }

  function restore(id: string): void {
    storedTriage.change(({ [id]: _decision, ...others }) => others)
  }

  function announceWithUndo(text: string, id: string): void {
    announce(text, 'ok', { action: { label: 'Undo', run: () => restore(id) }, lastsMs: UNDO_MS })
  }

  async function accept(suggestion: TriageSuggestion): Promise<void> {
    const { id, title } = suggestion
    // At once, so that it can't be added twice.
    decide(id, { state: 'accepted' })
    const theirs = await findSuggestedTaskNow(kelvoOS, suggestion)
    if (theirs) {
      decide(id, { state: 'accepted', taskId: theirs.id })
      announce(`Somebody was faster: “${title}” is in the queue.`)
      void load()
      return
    }
    const { task, error } = await addTask(taskOfSuggestion(suggestion))
    if (!task) {
      restore(id)
      announce(`Couldn't add: ${error || 'task backend offline'}`, 'warn')
      return
    }
    decide(id, { state: 'accepted', taskId: task.id })
    setReceipts((before) =>
      [{ id, title }, ...before.filter((each) => each.id !== id)].slice(0, MOST_RECEIPTS),
    )
    announce(`Added → in queue: ${title}`)
  }

  return {
    ...sorted,
    receipts,
    onAccept: (suggestion: TriageSuggestion) => void accept(suggestion),
    onDismiss({ id, title }: TriageSuggestion): void {
      decide(id, { state: 'dismissed' })
      announceWithUndo(`Dismissed: ${title}`, id)
    },
    onSnooze({ id, title }: TriageSuggestion, length: SnoozeLength): void {
      const { until, dayLabel } = snoozeEnd(length, tasksDateKey())
      decide(id, { state: 'snoozed', snoozeUntil: until })
      announceWithUndo(`Snoozed until ${dayLabel}: ${title}`, id)
    },
    onRestore: restore,
  }
}
