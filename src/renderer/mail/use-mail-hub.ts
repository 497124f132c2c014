import { useEffect, useMemo, useRef, useState } from 'react'
import type { ThreadChange } from '../../shared/mail/actions.ts'
import { kelvoOS } from '../bridge.ts'
import { useStore } from '../workbench/store.ts'
import { createMailAssistant, MIN_TRIAGE_THREADS } from './assistant.ts'
import { cursorAfterRemoval, stepCursor, triageTargets } from './cursor.ts'
import { returnToList } from './MailThreadList.tsx'
import { groupThreadsBySplit, isVipThread, MAIL_SPLITS, type MailSplitId } from './splits.ts'
import { leavesInbox } from './thread-rows.ts'
import type { MailTriageSuggestion } from './triage-suggestions.ts'
import { useDrafting } from './use-drafting.ts'
import { useMailbox } from './use-mailbox.ts'
import { useVips } from './use-vips.ts'

/** Whoever holds j down walks the list without opening every thread on the way. */
const OPEN_DELAY_MS = 140
const SEARCH_DELAY_MS = 220
const EMPTY_DRAFT = {
  threadId: '',
  threadSubject: '',
  to: '',
  foundTo: '',
  cc: '',
  subject: '',
  body: '',
}
const NOTHING_SELECTED: ReadonlySet<string> = new Set()

export type MailHubState = ReturnType<typeof useMailHub>

/** Where the operator is in the mailbox, and what keys and buttons do there. */
export function useMailHub(active: boolean) {
  const mailbox = useMailbox(active)
  const [assistant] = useState(() => createMailAssistant(kelvoOS))
  const drafting = useDrafting(mailbox)
  const { pushToast } = mailbox

  const status = useStore(mailbox.state, (state) => state.status)
  const threads = useStore(mailbox.state, (state) => state.threads)
  const searchResults = useStore(mailbox.state, (state) => state.searchResults)
  const loadedThread = useStore(mailbox.state, (state) => state.thread)

  const [split, setSplit] = useState<MailSplitId>('important')
  const [cursor, setCursor] = useState<string | null>(null)
  const [selection, setSelection] = useState(NOTHING_SELECTED)
  const [isPaneOpen, setPaneOpen] = useState(true)
  const [isPaletteOpen, setPaletteOpen] = useState(false)
  const { vips, toggleVip } = useVips(pushToast)
  const [searchText, setSearchText] = useState('')
  const [isDraftWanted, setDraftWanted] = useState(false)
  const searchField = useRef<HTMLInputElement>(null)
  const messageArea = useRef<HTMLElement>(null)

  const owner = status?.email?.toLowerCase() ?? ''
  const rules = useMemo(() => ({ owner, vips: new Set(vips) }), [owner, vips])
  const groups = useMemo(() => groupThreadsBySplit(threads, rules), [threads, rules])
  const isSearching = searchResults !== null
  const rows = searchResults ?? groups[split]
  const cursorIndex = rows.findIndex(({ id }) => id === cursor)
  const cursorRow = rows[cursorIndex]
  const list = isSearching ? 'search' : split
  // The cursor's last place in the list, from where it goes on if its thread is archived elsewhere.
  const place = useRef<{ list: string; index: number }>(undefined)
  if (cursorRow) place.current = { list, index: cursorIndex }
  const step = (direction: 1 | -1) => {
    const index = place.current?.list === list ? place.current.index : undefined
    setCursor(stepCursor(rows, cursor, direction, index))
  }
  const openThread = isPaneOpen && loadedThread?.id === cursor ? loadedThread : null
  const targets = () => triageTargets(rows, selection, cursor)

  const messageCount = cursorRow?.messageCount
  useEffect(() => {
    if (!active || !isPaneOpen || cursor === null) return
    const timer = setTimeout(() => void mailbox.openThread(cursor, messageCount), OPEN_DELAY_MS)
    return () => clearTimeout(timer)
  }, [active, isPaneOpen, cursor, messageCount, mailbox])

  useEffect(() => {
    const timer = setTimeout(() => void mailbox.runSearch(searchText), SEARCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [searchText, mailbox])

  // biome-ignore lint/correctness/useExhaustiveDependencies: suggestions are for what was shown then.
  useEffect(() => assistant.clearTriage(), [split, isSearching, assistant])

  function clearSearch(): void {
    setSearchText('')
    mailbox.clearSearch()
  }

  function goToSplit(id: MailSplitId): void {
    setSplit(id)
    setSelection(NOTHING_SELECTED)
    clearSearch()
  }

  function change(action: ThreadChange, meant: readonly { id: string }[]): void {
    if (leavesInbox(action)) setCursor(cursorAfterRemoval(rows, cursor, meant))
    mailbox.runTriage(action, meant, cursor)
  }

  /** Keys act on the list. An open thread leaves it if the split changes or its sender becomes a VIP. */
  function explainNoTarget(): void {
    const isElsewhere = 'The open thread is not in this list. Its own buttons still act on it.'
    pushToast(openThread ? isElsewhere : 'Select a thread first.', 'warn')
  }

  function triage(action: ThreadChange) {
    const meant = targets()
    if (meant.length === 0) return explainNoTarget()
    if (leavesInbox(action)) setSelection(NOTHING_SELECTED)
    change(action, meant)
  }

  function toggleStar(): void {
    if (openThread) mailbox.noteReader()
    triage(targets().every(({ labels }) => labels.includes('STARRED')) ? 'unstar' : 'star')
  }

  function toggleUnread(): void {
    triage(targets().some(({ unread }) => unread) ? 'mark-read' : 'mark-unread')
  }

  function toggleCheck(id: string): void {
    const checked = new Set(selection)
    if (!checked.delete(id)) checked.add(id)
    setSelection(checked)
  }

  function undo(): void {
    const before = mailbox.undoLast()
    if (before) setCursor(before)
    // Leaves the focus alone: the next `z` must undo more, not land in the message that came back.
    drafting.change((drafts) => ({ ...drafts, visits: 0 }))
  }

  function selectThread(id: string): void {
    if (id === cursor) mailbox.noteReader()
    setCursor(id)
    setPaneOpen(true)
  }

  function reply() {
    if (cursor === null) return pushToast('Select a thread to reply.', 'warn')
    if (openThread) mailbox.noteReader()
    setDraftWanted(false)
    drafting.open({
      ...EMPTY_DRAFT,
      mode: 'reply',
      threadId: cursor,
      threadSubject: (openThread ?? cursorRow)?.subject ?? '',
    })
  }

  function summarize(force = false): void {
    if (openThread) void assistant.summarizeThread(openThread, owner, force)
    else pushToast('Open a thread first, then Shift+S.', 'warn')
  }

  const canSuggestTriage = !isSearching && rows.length >= MIN_TRIAGE_THREADS

  function suggestTriage(): void {
    if (isSearching) pushToast('Triage suggestions work on a split, not search results.', 'warn')
    else if (canSuggestTriage) void assistant.suggestTriage(rows, owner)
    else pushToast('Suggest triage needs at least 5 threads in the split.', 'warn')
  }

  function applySuggestion({ threadId, action }: MailTriageSuggestion): void {
    assistant.dropSuggestion(threadId)
    const row = threads.find(({ id }) => id === threadId)
    if (row) mailbox.runTriage(action, [row])
    else pushToast('That thread is already gone.', 'warn')
  }

  function goBack(): void {
    if (isPaletteOpen) setPaletteOpen(false)
    else if (drafting.isComposerOpen) drafting.closeComposer()
    else if (isSearching) clearSearch()
    else {
      returnToList(messageArea.current)
      setPaneOpen(false)
      mailbox.closeThread()
    }
  }

  return {
    mailbox,
    assistant,
    drafting,
    owner,
    groups,
    split,
    rows,
    cursor,
    openThread,
    isVip: openThread !== null && isVipThread(openThread, rules),
    isSearching,
    isPaneOpen,
    isPaletteOpen,
    selection,
    searchText,
    searchField,
    messageArea,
    canSuggestTriage,
    isDraftWanted,
    onDraftAsked: () => setDraftWanted(false),
    actions: {
      onNext: () => step(1),
      onPrev: () => step(-1),
      onOpen() {
        if (cursor === null) setCursor(rows[0]?.id ?? null)
        setPaneOpen(true)
        mailbox.noteReader()
        // With the focus there, Space and Page Down scroll the messages.
        messageArea.current?.focus({ preventScroll: true })
      },
      onBack: goBack,
      onArchive: () => triage('archive'),
      onTrash: () => triage('trash'),
      onToggleStar: toggleStar,
      onToggleUnread: toggleUnread,
      onToggleSelect: () => (cursorRow ? toggleCheck(cursorRow.id) : explainNoTarget()),
      onUndo: undo,
      onReply: reply,
      onCompose: () => drafting.open({ ...EMPTY_DRAFT, mode: 'new' }),
      onJumpSplit: (index: number) => goToSplit(MAIL_SPLITS[index]!.id),
      onFocusSearch() {
        searchField.current?.focus()
        searchField.current?.select()
      },
      onToggleVip: () => toggleVip(cursorRow ?? openThread, owner),
      onPalette: () => setPaletteOpen(!isPaletteOpen),
      onSummarize: () => summarize(),
      onTriageSuggest: suggestTriage,
    },
    /** For the button "Undo" of a held message: the composer takes the focus, to go on writing. */
    undoSend(): void {
      mailbox.cancelPendingSend()
      drafting.change((drafts) => ({ ...drafts, visits: drafts.visits + 1 }))
    },
    openPane: () => setPaneOpen(true),
    /** For the buttons beside the open thread, whatever is selected in the list. */
    changeOpenThread: (action: ThreadChange) => openThread && change(action, [openThread]),
    summarize,
    closePalette: () => setPaletteOpen(false),
    goToSplit,
    selectThread,
    toggleCheck,
    clearSelection: () => setSelection(NOTHING_SELECTED),
    setSearchText,
    clearSearch,
    applySuggestion,
    /** Opens a reply whose composer asks for a draft at once, as if its button had been pressed. */
    draftReply() {
      reply()
      setDraftWanted(cursor !== null)
    },
  }
}
