import { parseAddresses, parseSenders, writtenAddress } from '../../../shared/mail/address.ts'
import type { MailAttachmentMeta, MailMessage, MailThreadMeta } from '../../../shared/mail/types.ts'
import { record, text, textList } from '../../../shared/values.ts'
import { scrubHtml } from './scrub-html.ts'

const BODY_TEXT_CAP = 200_000
const BODY_HTML_CAP = 500_000
const MOST_PARTICIPANTS = 12

type Fields = Record<string, unknown>

function records(value: unknown): Fields[] {
  return Array.isArray(value) ? value.map(record) : []
}

function decodeB64Url(data: unknown): string {
  return Buffer.from(text(data), 'base64url').toString('utf8')
}

function headerValue(headers: unknown, name: string): string {
  const header = records(headers).find((one) => text(one.name).toLowerCase() === name.toLowerCase())
  return text(header?.value)
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/** Google escapes snippets as in HTML, though they are plain text. */
function snippetOf(value: unknown): string {
  return text(value).replace(/&(amp|lt|gt|quot|#39);/g, (_, name) => ENTITIES[name]!)
}

interface MessageParts {
  texts: string[]
  html: string
  attachments: MailAttachmentMeta[]
}

/** Collects the texts and attachments of a message, each part before those inside it. */
function walkParts(
  payload: unknown,
  found: MessageParts = { texts: [], html: '', attachments: [] },
): MessageParts {
  const part = record(payload)
  const body = record(part.body)
  const type = text(part.mimeType)
  if (text(part.filename) && text(body.attachmentId)) {
    found.attachments.push({
      filename: text(part.filename),
      mimeType: type || 'application/octet-stream',
      sizeBytes: Number(body.size) || 0,
      attachmentId: text(body.attachmentId),
      partId: text(part.partId) || null,
    })
  } else if (body.data) {
    if (type.toLowerCase() === 'text/plain') found.texts.push(decodeB64Url(body.data))
    if (type.toLowerCase() === 'text/html') found.html += decodeB64Url(body.data)
  }
  for (const inner of records(part.parts)) walkParts(inner, found)
  return found
}

export function parseGmailMessage(given: unknown): MailMessage {
  const message = record(given)
  const payload = record(message.payload)
  const header = (name: string) => headerValue(payload.headers, name)
  const { texts, html, attachments } = walkParts(payload)
  const bodyText = texts.join('\n')
  const bodyHtml = scrubHtml(html)
  return {
    id: text(message.id),
    threadId: text(message.threadId),
    labels: textList(message.labelIds),
    ts: Number(message.internalDate) || Date.parse(header('Date')) || null,
    from: header('From'),
    to: header('To'),
    cc: header('Cc'),
    replyTo: header('Reply-To'),
    subject: header('Subject'),
    snippet: snippetOf(message.snippet),
    rfc822MessageId: header('Message-ID'),
    references: header('References'),
    bodyText: bodyText.slice(0, BODY_TEXT_CAP),
    bodyTextTruncated: bodyText.length > BODY_TEXT_CAP,
    bodyHtml: bodyHtml.slice(0, BODY_HTML_CAP),
    bodyHtmlTruncated: bodyHtml.length > BODY_HTML_CAP,
    attachments,
    sizeEstimate: Number(message.sizeEstimate) || null,
  }
}

/** False for drafts: what the operator has begun elsewhere and not sent is no part of a conversation. */
export function isLetter({ labels }: MailMessage): boolean {
  return !labels.includes('DRAFT')
}

/** A message of a thread file, which anybody may have changed. */
export function storedMessage(value: unknown): MailMessage {
  const stored = record(value)
  return {
    ...stored,
    id: text(stored.id),
    threadId: text(stored.threadId),
    labels: textList(stored.labels),
    ts: Number(stored.ts) || null,
    from: text(stored.from),
    to: text(stored.to),
    cc: text(stored.cc),
    ...(stored.replyTo !== undefined && { replyTo: text(stored.replyTo) }),
    subject: text(stored.subject),
    snippet: text(stored.snippet),
    bodyText: text(stored.bodyText),
    attachments: records(stored.attachments) as unknown as MailAttachmentMeta[],
  }
}

/** The index's record of a thread, from the provider's and its messages, the oldest first. */
export function threadMetaFromMessages(
  thread: { id: string; historyId?: unknown },
  messages: readonly MailMessage[],
): MailThreadMeta {
  const labels = [...new Set(messages.flatMap((message) => message.labels))]
  return {
    id: thread.id,
    historyId: text(thread.historyId) || null,
    subject: messages.find(({ subject }) => subject)?.subject ?? '',
    snippet: messages.at(-1)?.snippet ?? '',
    participants: participantsOf(messages),
    labels,
    lastTs: messages.reduce((newest, { ts }) => Math.max(newest, ts ?? 0), 0) || null,
    unread: labels.includes('UNREAD'),
    messageCount: messages.length,
  }
}

/** Each person as first written. A name may hold commas, and addresses that aren't the sender's. */
function participantsOf(messages: readonly MailMessage[]): string[] {
  const found = new Map<string, string>()
  for (const { from, to, cc } of messages) {
    const people = [...parseSenders(from), ...[to, cc].flatMap(parseAddresses)]
    for (const person of people.map(writtenAddress)) {
      const key = person.toLowerCase()
      if (!found.has(key)) found.set(key, person)
      if (found.size === MOST_PARTICIPANTS) return [...found.values()]
    }
  }
  return [...found.values()]
}
