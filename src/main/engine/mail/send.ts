import type { MailAction } from '../../../shared/mail/actions.ts'
import { writtenAddress } from '../../../shared/mail/address.ts'
import { isReplyToKnown, pickReplyTarget } from '../../../shared/mail/reply-target.ts'
import type { MailMessage } from '../../../shared/mail/types.ts'
import { errorMessage, record, text } from '../../../shared/values.ts'
import { type Gmail, getGmailClient } from './auth.ts'
import { changeStore, requireOk } from './folder.ts'
import { buildMime, type OutgoingMessage } from './mime.ts'
import { statusOf } from './retry.ts'
import { getThread, readState, upsertThreads, writeThreadMessages } from './store.ts'
import { syncThread } from './sync.ts'

const SNIPPET_LENGTH = 120
const NEVER_CONNECTED = ['ENOTFOUND', 'EAI_AGAIN', 'ECONNREFUSED', 'ENETUNREACH', 'EHOSTUNREACH']

/** The message was handed over, but no answer says what became of it. */
export class UnansweredSend extends Error {}

type Sent = { threadId: string | null; messageId: string; to: string; subject: string }

export async function sendReply(
  request: MailAction & { action: 'send-reply' },
): Promise<Sent & { threadId: string }> {
  const { threadId, body, cc, bcc } = request
  const stored = getThread(threadId)
  if (!stored.ok) throw new Error(`thread-not-local:${stored.error} (run mail-sync first)`)
  const { messages, meta } = stored.thread
  const last = messages.at(-1)
  if (!last) throw new Error('thread-has-no-messages')
  const { gmail } = requireOk(getGmailClient())
  const from = ownAddress(gmail)
  const to = request.to || (await askedRecipients(threadId, from))
  if (!to) throw new Error('no-reply-target')
  const answered = last.subject || meta?.subject || ''
  const subject = /^re:/i.test(answered) ? answered : `Re: ${answered}`
  // A message that was sent from here has no Message-ID before the next sync.
  const named = messages.findLast(({ rfc822MessageId }) => rfc822MessageId)
  const inReplyTo = named?.rfc822MessageId
  const references = [named?.references, inReplyTo].filter(Boolean).join(' ')
  const message = { from, to, cc, bcc, subject, inReplyTo, references, body }
  const { messageId } = await send(gmail, message, threadId)
  return { threadId, messageId, to, subject }
}

export async function sendNew(request: MailAction & { action: 'send-new' }): Promise<Sent> {
  const { to, subject } = request
  const { gmail } = requireOk(getGmailClient())
  return { ...(await send(gmail, { ...request, from: ownAddress(gmail) })), to, subject }
}

function ownAddress(gmail: Gmail): string | null {
  return readState().email || gmail.email
}

async function askedRecipients(threadId: string, own: string | null): Promise<string> {
  const read = () => requireOk(getThread(threadId)).thread.messages
  if (!isReplyToKnown(read())) {
    const { ok, error } = await syncThread(threadId)
    if (!ok) throw new Error(error)
  }
  return pickReplyTarget(read(), own ?? '')
    .map(writtenAddress)
    .join(', ')
}

/** Sends without `withRetry`: asked again after a lost answer, Google would deliver the mail twice. */
async function send(gmail: Gmail, message: OutgoingMessage, threadId?: string) {
  const raw = Buffer.from(buildMime(message), 'utf8').toString('base64url')
  const body = { raw, ...(threadId && { threadId }) }
  const sent = record(
    await gmail.request('/messages/send', { method: 'POST', body }).catch((error) => {
      throw wasRefused(error) ? error : new UnansweredSend(errorMessage(error))
    }),
  )
  const messageId = text(sent.id)
  const sentTo = threadId ?? (text(sent.threadId) || null)
  if (sentTo) optimisticAppendSent(sentTo, messageId, message)
  return { messageId, threadId: sentTo }
}

function wasRefused(error: NodeJS.ErrnoException): boolean {
  const status = statusOf(error) ?? 0
  return (status >= 400 && status < 500) || NEVER_CONNECTED.includes(error.code ?? '')
}

/** Stores a copy of sent mail until a sync brings Google's. If that fails, the mail is out anyway. */
function optimisticAppendSent(threadId: string, id: string, message: OutgoingMessage): void {
  const ts = Date.now()
  const snippet = message.body.slice(0, SNIPPET_LENGTH)
  const copy: MailMessage = {
    id,
    threadId,
    labels: ['SENT'],
    ts,
    from: message.from ?? '',
    to: message.to,
    cc: message.cc ?? '',
    subject: message.subject,
    snippet,
    bodyText: message.body,
    bodyHtml: '',
    attachments: [],
    optimistic: true,
  }
  changeStore('sent-copy-failed', () => {
    const stored = getThread(threadId)
    if (!stored.ok && stored.error !== 'not-found') return stored
    const { messages: earlier, meta } = stored.ok ? stored.thread : { messages: [], meta: null }
    const messages = [...earlier, copy]
    requireOk(writeThreadMessages(threadId, { messages }))
    requireOk(
      upsertThreads({
        id: threadId,
        historyId: meta?.historyId ?? null,
        subject: meta?.subject || message.subject,
        snippet,
        participants: meta?.participants ?? [],
        labels: [...new Set([...(meta?.labels ?? []), 'SENT'])],
        lastTs: ts,
        unread: meta?.unread ?? false,
        messageCount: messages.length,
        changedAt: ts,
      }),
    )
    return {}
  })
}
