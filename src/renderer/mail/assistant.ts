import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { takeFinalSuggestion } from '../../shared/conversations/markers.ts'
import type { MailThreadMeta } from '../../shared/mail/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { createStore } from '../workbench/store.ts'
import {
  buildMailReplyDraftPrompt,
  buildMailSummaryPrompt,
  buildMailTriagePrompt,
  MAX_TRIAGE_THREADS,
} from './assistant-prompts.ts'
import type { MailOpenThread } from './mailbox-state.ts'
import { type MailTriageSuggestion, parseMailTriageSuggestions } from './triage-suggestions.ts'

interface MailAssistantFailure {
  ok: false
  error: string
  /** Whether to point to work mode, which may still answer: several requests in a row have failed. */
  laneHint: boolean
}
export type MailAssistantReply = { ok: true; text: string } | MailAssistantFailure

export type MailSummaryEntry = { dismissed?: boolean } & (
  | { status: 'loading' }
  | { status: 'ready'; text: string }
  | ({ status: 'error' } & Omit<MailAssistantFailure, 'ok'>)
)

export type MailTriageState =
  | { status: 'idle' | 'loading' }
  | { status: 'ready'; suggestions: MailTriageSuggestion[] }
  | ({ status: 'error' } & Omit<MailAssistantFailure, 'ok'>)

interface AssistantState {
  /** By thread id. */
  summaries: Readonly<Record<string, MailSummaryEntry>>
  triage: MailTriageState
  draftBusy: boolean
}

const MAIL_ASSISTANT_PERSONA = 'oskin'
/** Longer than the main process waits for an agent: only for the case that it never answers. */
const CONSULT_BACKSTOP_MS = 170_000
const LANE_HINT_FAILURES = 2
export const MIN_TRIAGE_THREADS = 5

/** Asks the operations persona about the mail. What it answers is shown; it never acts by itself. */
export function createMailAssistant(bridge: Pick<KelvoOS, 'agentConsult'>) {
  const state = createStore<AssistantState>({
    summaries: {},
    triage: { status: 'idle' },
    draftBusy: false,
  })
  let failures = 0
  let newestTriage = 0

  async function consult(prompt: string): Promise<MailAssistantReply> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const tooLate = new Promise<{ ok: false; error: string }>((resolve) => {
      timer = setTimeout(resolve, CONSULT_BACKSTOP_MS, { ok: false, error: 'consult-failed' })
    })
    const answer = await Promise.race([
      bridge
        .agentConsult(MAIL_ASSISTANT_PERSONA, prompt)
        .catch((error) => ({ ok: false as const, error: errorMessage(error) })),
      tooLate,
    ])
    clearTimeout(timer)
    const text = answer.ok ? takeFinalSuggestion(answer.text).text.trim() : ''
    if (text) {
      failures = 0
      return { ok: true, text }
    }
    failures += 1
    const error = answer.ok ? 'empty-reply' : answer.error || 'consult-failed'
    const laneHint = failures >= LANE_HINT_FAILURES && error !== 'claude-not-found'
    return { ok: false, error, laneHint }
  }

  function setSummary(threadId: string, entry: MailSummaryEntry): void {
    state.set({ summaries: { ...state.get().summaries, [threadId]: entry } })
  }

  return {
    state,

    async summarizeThread(thread: MailOpenThread, owner: string, force = false): Promise<void> {
      const known = state.get().summaries[thread.id]
      if (known?.status === 'loading') return
      if (known?.status === 'ready' && !force) {
        setSummary(thread.id, { ...known, dismissed: false })
        return
      }
      setSummary(thread.id, { status: 'loading' })
      const { ok, ...reply } = await consult(buildMailSummaryPrompt(thread, owner))
      // The card may have been closed meanwhile.
      const { dismissed } = state.get().summaries[thread.id] ?? {}
      const status = ok ? 'ready' : 'error'
      setSummary(thread.id, { status, ...reply, dismissed } as MailSummaryEntry)
    },

    dismissSummary(threadId: string): void {
      const entry = state.get().summaries[threadId]
      if (entry) setSummary(threadId, { ...entry, dismissed: true })
    },

    async suggestTriage(rows: readonly MailThreadMeta[], owner: string): Promise<void> {
      const taken = rows.slice(0, MAX_TRIAGE_THREADS)
      if (state.get().triage.status === 'loading' || taken.length < MIN_TRIAGE_THREADS) return
      newestTriage += 1
      const request = newestTriage
      state.set({ triage: { status: 'loading' } })
      const reply = await consult(buildMailTriagePrompt(taken, owner))
      if (request !== newestTriage) return
      if (!reply.ok) {
        const { error, laneHint } = reply
        state.set({ triage: { status: 'error', error, laneHint } })
        return
      }
      const subjects = new Map(taken.map(({ id, subject }) => [id, subject || '(no subject)']))
      const suggestions = parseMailTriageSuggestions(reply.text, subjects)
      state.set({ triage: { status: 'ready', suggestions } })
    },

    /** An answer that is still under way is dropped. */
    clearTriage(): void {
      newestTriage += 1
      state.set({ triage: { status: 'idle' } })
    },

    dropSuggestion(threadId: string): void {
      const { triage } = state.get()
      if (triage.status !== 'ready') return
      const suggestions = triage.suggestions.filter((one) => one.threadId !== threadId)
      state.set({ triage: { status: 'ready', suggestions } })
    },

    async requestReplyDraft(thread: MailOpenThread, owner: string): Promise<MailAssistantReply> {
      if (state.get().draftBusy) return { ok: false, error: 'draft-in-flight', laneHint: false }
      state.set({ draftBusy: true })
      try {
        return await consult(buildMailReplyDraftPrompt(thread, owner))
      } finally {
        state.set({ draftBusy: false })
      }
    },
  }
}
