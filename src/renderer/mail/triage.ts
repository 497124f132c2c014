import { counted } from '../../shared/counted.ts'
import type { MailRequest, ThreadChange } from '../../shared/mail/actions.ts'
import { explainMailError } from '../../shared/mail/problems.ts'
import type { MailActionResult, MailThreadMeta } from '../../shared/mail/types.ts'
import type { Store } from '../workbench/store.ts'
import type { LocalChanges } from './local-changes.ts'
import type { MailboxState, PushToast } from './mailbox-state.ts'
import { leavesInbox, optimisticThreadPatch, reinsertThreadRows } from './thread-rows.ts'

export type RunMailAction = (...asked: MailRequest) => Promise<MailActionResult>

interface MailUndoEntry {
  label: string
  /** The thread that the cursor was on before the change moved it. Undoing brings it back there. */
  cursor?: string | null
  /** Puts the rows on screen back. */
  localUndo: () => void
  /** What takes the change back in the mailbox, in this order. */
  compensation: (threadId: string) => MailRequest[]
  ids: readonly string[]
}

const MOST_UNDOS = 24

const MAIL_ACTION_LABELS: Record<ThreadChange, string> = {
  archive: 'Archive',
  trash: 'Trash',
  star: 'Star',
  unstar: 'Unstar',
  'mark-read': 'Mark read',
  'mark-unread': 'Mark unread',
}

const INVERSE = {
  star: 'unstar',
  unstar: 'star',
  'mark-read': 'mark-unread',
  'mark-unread': 'mark-read',
} as const
type Mark = keyof typeof INVERSE

function putBackInInbox(action: 'archive' | 'trash', threadId: string): MailRequest[] {
  const back: MailRequest = ['label-add', { threadId, label: 'INBOX' }]
  return action === 'archive' ? [back] : [['label-remove', { threadId, label: 'TRASH' }], back]
}

interface TriageParts {
  state: Store<MailboxState>
  changes: LocalChanges
  runMailAction: RunMailAction
  pushToast: PushToast
  /** Says what was done, in place of the toast about the last action. */
  sayDone: (what: string) => void
}

/** Changes the rows at once, then the mailbox; what fails there is put back. */
export function createTriage(parts: TriageParts) {
  const { state, changes, runMailAction, pushToast, sayDone } = parts
  const journal: MailUndoEntry[] = []

  function patch(action: Mark, ids: readonly string[]): void {
    const change = optimisticThreadPatch(action)
    const isMeant = ({ id }: { id: string }) => ids.includes(id)
    const patchRows = (rows: readonly MailThreadMeta[]) =>
      rows.some(isMeant) ? rows.map((row) => (isMeant(row) ? change(row) : row)) : rows
    const { threads, searchResults, thread } = state.get()
    changes.note()
    state.set({
      threads: patchRows(threads),
      searchResults: searchResults && patchRows(searchResults),
      thread: thread && isMeant(thread) ? change(thread) : thread,
    })
  }

  /** `putBack` is for those threads alone whose request failed. */
  async function carryOut(
    action: ThreadChange,
    ids: readonly string[],
    {
      putBack,
      ...undo
    }: Omit<MailUndoEntry, 'ids'> & {
      putBack: (failed: readonly string[]) => void
    },
  ): Promise<void> {
    const requests = ids.map((threadId) => changes.follow(runMailAction(action, { threadId })))
    const entry = { ...undo, ids }
    journal.push(entry)
    if (journal.length > MOST_UNDOS) journal.shift()

    const answers = await Promise.all(requests)
    const failed = ids.filter((_, index) => !answers[index]?.ok)
    if (failed.length === 0) return
    const index = journal.indexOf(entry)
    if (index >= 0) journal.splice(index, 1)
    putBack(failed)
    const first = answers.find((answer) => !answer.ok)
    const error = (first && 'error' in first && first.error) || 'push error'
    const count = counted(failed.length, 'thread')
    const extent = leavesInbox(action) ? ` for ${count}` : ''
    report(`${MAIL_ACTION_LABELS[action]} failed${extent}`, error)
  }

  function remove(
    action: 'archive' | 'trash',
    ids: readonly string[],
    cursor?: string | null,
  ): void {
    const { threads, searchResults, thread } = state.get()
    const isMeant = ({ id }: { id: string }) => ids.includes(id)
    const removed = threads.map((row, index) => ({ index, row })).filter(({ row }) => isMeant(row))
    const putBack = (wanted: readonly string[]) => {
      changes.note()
      const rows = removed.filter(({ row }) => wanted.includes(row.id))
      state.set({ threads: reinsertThreadRows(state.get().threads, rows) })
    }
    changes.note()
    state.set({
      threads: threads.filter((row) => !isMeant(row)),
      searchResults: searchResults?.filter((row) => !isMeant(row)) ?? null,
      ...(thread && isMeant(thread) && { thread: null }),
    })
    const done = action === 'archive' ? 'Archived' : 'Trashed'
    const label = ids.length === 1 ? `${done} thread` : `${done} ${ids.length} threads`
    sayDone(`${label}.`)
    void carryOut(action, ids, {
      label,
      cursor,
      localUndo: () => putBack(ids),
      compensation: (threadId) => putBackInInbox(action, threadId),
      putBack,
    })
  }

  function mark(action: Mark, ids: readonly string[]): void {
    const label = MAIL_ACTION_LABELS[action]
    patch(action, ids)
    void carryOut(action, ids, {
      label: ids.length === 1 ? label : `${label} on ${ids.length} threads`,
      localUndo: () => patch(INVERSE[action], ids),
      compensation: (threadId) => [[INVERSE[action], { threadId }]],
      putBack: (failed) => patch(INVERSE[action], failed),
    })
  }

  function report(what: string, error: string): void {
    const { text } = explainMailError(error)
    pushToast(`${what}: ${error}`, 'bad', text === error ? undefined : text)
  }

  /** Sends all at once: the main process keeps the order in which a thread's changes were asked for. */
  async function compensate({ compensation, ids }: MailUndoEntry): Promise<void> {
    const requests = ids.flatMap(compensation).map((request) => runMailAction(...request))
    const failed = (await Promise.all(requests)).find((answer) => !answer.ok)
    if (failed) report('Undo push failed', failed.error || 'error')
  }

  return {
    run(
      action: ThreadChange,
      rows: readonly Pick<MailThreadMeta, 'id'>[],
      cursor?: string | null,
    ): void {
      const ids = rows.map(({ id }) => id)
      if (ids.length === 0) return
      if (leavesInbox(action)) remove(action, ids, cursor)
      else mark(action, ids)
    },
    /** For a thread that is opened: silent, and nothing to undo. */
    markRead(id: string): void {
      patch('mark-read', [id])
      void changes.follow(runMailAction('mark-read', { threadId: id }))
    },
    /** Answers where the cursor belongs again, if it was moved. */
    undoLast(): string | null {
      const entry = journal.pop()
      if (!entry) {
        pushToast('Nothing to undo.', 'warn')
        return null
      }
      entry.localUndo()
      void changes.follow(compensate(entry))
      sayDone(`Undid: ${entry.label}`)
      return entry.cursor ?? null
    },
  }
}
