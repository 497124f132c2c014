import type { KeyboardEvent } from 'react'
import type { TaskRecord, TaskStatus } from '../../../shared/tasks/types.ts'

/** What a row can ask for. The functions never change, so a row is drawn only for changes of its own. */
export type TaskRowActions = {
  registerRef: (id: string, element: HTMLElement | null) => void
  onFocusRow: (id: string) => void
  onKeyDown: (event: KeyboardEvent, task: TaskRecord) => void
  onToggleSelect: (id: string) => void
  onComplete: (task: TaskRecord) => void
  onStartEdit: (id: string) => void
  onCommitEdit: (task: TaskRecord, title: string) => void
  onCancelEdit: () => void
  onToggleNotes: (id: string) => void
  onSaveNotes: (task: TaskRecord, notes: string) => void
  onCyclePriority: (task: TaskRecord, reverse: boolean) => void
  onReassign: (task: TaskRecord, memberId: string) => void
  onSetStatus: (task: TaskRecord, status: TaskStatus) => void
  onSetDue: (task: TaskRecord, due: string | null) => void
  onOpenDuePop: (opener: HTMLElement, id: string) => void
  onCloseDuePop: () => void
  onOpenDetail: (id: string) => void
  onOpenTerminal: (task: TaskRecord) => void
  onOpenChat: (task: TaskRecord) => void
}
