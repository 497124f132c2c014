/*
 * Carries out a mail action in the mailbox, mirrors it in the local store and answers with a
 * result. `performMailAction` wraps `perform`, which throws when a step fails, and turns the error
 * into a journal line and an answer with `ok: false`. For changes to a thread, the mailbox is
 * asked first and the store follows only on success, so a refused request leaves the local labels
 * as they were.
 */
import type { MailAction, ThreadChange } from '../../../shared/mail/actions.ts'
import type { MailActionResult } from '../../../shared/mail/types.ts'
import { errorMessage, record, text } from '../../../shared/values.ts'
import { type Gmail, getGmailClient } from './auth.ts'
import { requireOk } from './folder.ts'
import { withRetry } from './retry.ts'
import { sendNew, sendReply, UnansweredSend } from './send.ts'
import { appendAction, applyLocalLabelChange, type LabelChange } from './store.ts'

/**
 * Trash is left out because it has a request of its own. A new kind of `ThreadChange` doesn't
 * compile until it has an entry here or is excluded as well.
 */
const CHANGES: Record<Exclude<ThreadChange, 'trash'>, LabelChange> = {
  archive: { remove: ['INBOX'] },
  'mark-read': { remove: ['UNREAD'] },
  'mark-unread': { add: ['UNREAD'] },
  star: { add: ['STARRED'] },
  unstar: { remove: ['STARRED'] },
}
const SYSTEM_LABELS = ['INBOX', 'UNREAD', 'STARRED', 'IMPORTANT', 'SPAM', 'TRASH', 'SENT', 'DRAFT']

type Answer = Extract<MailActionResult, { ok: true }>

/** Performs an action, and notes it in the journal whether it works or not. Never fails. */
export async function performMailAction(request: MailAction): Promise<MailActionResult> {
  const { action } = request
  try {
    const { answer, details } = await perform(request)
    const { threadId } = answer
    appendAction({ action, threadId, ok: true, ...details })
    return answer
  } catch (failure) {
    const error = errorMessage(failure)
    // A new letter has no thread yet, so its failure is noted with null.
    const threadId = 'threadId' in request ? request.threadId : null
    appendAction({ action, threadId, ok: false, error })
    // Spreading `false` adds nothing, so the key is absent unless the send went unanswered.
    return { ok: false, error, ...(failure instanceof UnansweredSend && { mayBeSent: true }) }
  }
}

/** The details are for the journal. */
async function perform(request: MailAction): Promise<{ answer: Answer; details?: object }> {
  if (request.action === 'send-reply' || request.action === 'send-new') {
    const sent = request.action === 'send-reply' ? await sendReply(request) : await sendNew(request)
    return { answer: { ok: true, ...sent }, details: { messageId: sent.messageId, to: sent.to } }
  }
  const { threadId } = request
  // A missing client or token throws here and so becomes the error of the answer.
  const { gmail } = requireOk(getGmailClient())
  if (request.action === 'trash') {
    await withRetry(() => gmail.request(`/threads/${threadId}/trash`, { method: 'POST' }))
    // The trash request names no labels, so the local change spells out its effect.
    applyLocalLabelChange(threadId, { add: ['TRASH'], remove: ['INBOX'] })
    return { answer: { ok: true, threadId } }
  }
  if (request.action === 'label-add' || request.action === 'label-remove') {
    // The label is resolved before anything changes, so an unknown one leaves the thread
    // untouched.
    const labelId = await resolveLabelId(gmail, request.label, request.create)
    const change = request.action === 'label-add' ? { add: [labelId] } : { remove: [labelId] }
    const details = await changeLabels(gmail, threadId, change)
    return { answer: { ok: true, threadId, labelId }, details }
  }
  const details = await changeLabels(gmail, threadId, CHANGES[request.action])
  return { answer: { ok: true, threadId }, details }
}

/**
 * Returns both lists, empty ones included, as the journal's details.
 */
async function changeLabels(gmail: Gmail, threadId: string, change: LabelChange) {
  const { add = [], remove = [] } = change
  const body = { addLabelIds: add, removeLabelIds: remove }
  await withRetry(() => gmail.request(`/threads/${threadId}/modify`, { method: 'POST', body }))
  applyLocalLabelChange(threadId, change)
  return { add, remove }
}

/** A label can be given by its id or by its name, in any letter case. */
async function resolveLabelId(gmail: Gmail, given: string, create = false): Promise<string> {
  const label = given.trim()
  if (!label) throw new Error('empty-label')
  // Text in the form of an id is returned without asking the mailbox whether it exists. The form
  // is case-sensitive: `Label_1` returns here, but `label_1` goes on to the search.
  if (/^(?:CATEGORY_[A-Z_]+|Label_[A-Za-z0-9]+)$/.test(label)) return label
  if (SYSTEM_LABELS.includes(label.toUpperCase())) return label.toUpperCase()
  const { labels } = record(await withRetry(() => gmail.request('/labels')))
  // An answer without a list counts as having no labels, so the given name is then created or
  // refused as unknown.
  const match = (Array.isArray(labels) ? labels.map(record) : []).find(
    ({ id, name }) => id === label || text(name).toLowerCase() === label.toLowerCase(),
  )
  if (match) return text(match.id)
  if (!create) throw new Error(`unknown-label:${label}`)
  // Creating isn't retried, unlike the lookup: a repeat after a lost answer could meet the label
  // that the first try made.
  const created = await gmail.request('/labels', { method: 'POST', body: { name: label } })
  return text(record(created).id)
}
