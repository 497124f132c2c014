/** A letter as a test describes it. What the test leaves out is made up. */
export interface Letter {
  from?: string
  to?: string
  cc?: string
  replyTo?: string
  subject?: string
  text?: string
  html?: string
  labels?: string[]
  /** Milliseconds since the epoch. */
  at?: number
  /** The thread that the letter joins. Without one, it begins a new thread. */
  threadId?: string
  /**
   * Only the name and size are kept. The message lists it as a PDF and has no bytes for it.
   */
  attachment?: { name: string; size: number }
  /** Instead of the message that the other fields describe. */
  payload?: unknown
}

/**
 * A stored message, in the shape in which a thread is answered. Its labelIds and historyId are
 * changed in place, so whoever holds the object sees later changes.
 */
interface Message {
  id: string
  threadId: string
  historyId: string
  labelIds: string[]
  snippet: string
  internalDate?: string
  payload: unknown
}

/**
 * The body may be missing, as for a 204. The server sends a string as it is and anything else as
 * JSON.
 */
export type Answer = [status: number, body?: unknown]
/**
 * Shared by two cases: a thread that isn't there, and a history request from before the oldest
 * known change.
 */
const GONE: Answer = [404, { error: { code: 404, message: 'Requested entity was not found.' } }]
const MAILBOX_ADDRESS = 'dana@harbor.example'

/** A mailbox like Google's: every change has a number, and who knows one can ask what came after. */
export function createStandInMailbox() {
  const threads = new Map<string, Message[]>()
  const records: { id: string; entry: object }[] = []
  const labels = [
    { id: 'INBOX', name: 'INBOX', type: 'system' },
    { id: 'Label_1', name: 'Invoices', type: 'user' },
  ]
  /** The letters that were sent, as their text. */
  const sent: string[] = []
  let historyId = 1000
  let oldestKnown = 0
  let messages = 0

  // Every change goes through here. It raises the mailbox's number, stamps the message with it and
  // keeps a record under the same number, which is what lets /history list the changes in order.
  // The first change gets 1001.
  function note(kind: string, message: Message): void {
    historyId += 1
    message.historyId = String(historyId)
    const entry = { [kind]: [{ message: { id: message.id, threadId: message.threadId } }] }
    records.push({ id: String(historyId), entry })
  }

  function deliver(letter: Letter = {}): string {
    messages += 1
    const number = String(messages).padStart(5, '0')
    // The default applies when threadId is undefined, so a sent message without one also begins a
    // new thread.
    const { threadId = `thread-${number}`, text = `Words of letter ${messages}`, at } = letter
    const message: Message = {
      id: `message-${number}`,
      threadId,
      historyId: '',
      labelIds: letter.labels ?? ['INBOX', 'UNREAD'],
      snippet: text.slice(0, 100),
      internalDate: String(at ?? Date.now() - 1000 + messages),
      payload: letter.payload ?? payloadOf({ ...letter, text }, number),
    }
    // A known thread gets a new array with the letter at its end. The last element therefore is
    // the letter delivered last, which newest() relies on, even if a test gave it an earlier time.
    threads.set(threadId, [...(threads.get(threadId) ?? []), message])
    note('messagesAdded', message)
    return threadId
  }

  // Adds first and removes second, so a label in both lists ends up removed. Each message of the
  // thread gets one record, named labelsAdded as soon as add has an entry: trashing a thread of
  // two messages yields two labelsAdded records. Returns false for an unknown thread.
  function label(threadId: string, add: string[] = [], remove: string[] = []): boolean {
    const thread = threads.get(threadId)
    for (const message of thread ?? []) {
      const changed = new Set([...message.labelIds, ...add])
      message.labelIds = [...changed].filter((id) => !remove.includes(id))
      note(add.length > 0 ? 'labelsAdded' : 'labelsRemoved', message)
    }
    return thread !== undefined
  }

  function remove(threadId: string): void {
    // Recorded before the thread goes, because the record needs the ids of its messages.
    for (const message of threads.get(threadId) ?? []) note('messagesDeleted', message)
    threads.delete(threadId)
  }

  const newest = (thread: Message[]) => thread.at(-1)!
  const threadRecord = (id: string, thread: Message[]) => ({
    id,
    historyId: newest(thread).historyId,
    snippet: newest(thread).snippet,
  })

  function answer(method: string, path: string, query: URLSearchParams, body: string): Answer {
    // A page token is simply the offset of the next item. With 250 items and the default size of
    // 100, the tokens are "100" and "200", and the third page has none. Offsets count within the
    // filtered list, so a caller must repeat the same query for each page.
    const place = Number(query.get('pageToken')) || 0
    const size = Number(query.get('maxResults')) || 100
    const page = <Item>(items: Item[]) => ({
      items: items.slice(place, place + size),
      ...(items.length > place + size && { nextPageToken: String(place + size) }),
    })
    if (path === '/profile') {
      return [200, { emailAddress: MAILBOX_ADDRESS, historyId: String(historyId) }]
    }
    if (path === '/labels' && method === 'GET') return [200, { labels }]
    if (path === '/labels') {
      // The list starts with two labels, so the first one made is Label_2.
      const made = { id: `Label_${labels.length}`, name: JSON.parse(body).name, type: 'user' }
      labels.push(made)
      return [200, made]
    }
    if (path === '/threads') {
      const wanted = query.get('labelIds')
      // Reads only the age limit out of the search text: newer_than:7d gives 7. Without it the
      // result is NaN, which is falsy, and since stays 0, so no thread is too old.
      const days = Number(/newer_than:(\d+)d/.exec(query.get('q') ?? '')?.[1])
      const since = days ? Date.now() - days * 86_400_000 : 0
      // Trash, spam and age are judged by the newest message alone, whereas the wanted label may
      // sit on any message of the thread. The newest thread comes first.
      const recent = [...threads]
        .filter(([, thread]) => !newest(thread).labelIds.includes('TRASH'))
        .filter(([, thread]) => !newest(thread).labelIds.includes('SPAM'))
        .filter(([, thread]) => Number(newest(thread).internalDate) >= since)
        .filter(([, thread]) => !wanted || thread.some(({ labelIds }) => labelIds.includes(wanted)))
        .sort(([, a], [, b]) => Number(newest(b).internalDate) - Number(newest(a).internalDate))
      const { items, ...rest } = page(recent)
      return [200, { threads: items.map(([id, thread]) => threadRecord(id, thread)), ...rest }]
    }
    if (path === '/history') {
      const start = Number(query.get('startHistoryId'))
      if (start < oldestKnown) return GONE
      // Strictly later changes: who asks from 1001 gets 1002 onwards. If there are none, the
      // history key is left out, but the current historyId still comes back for the next request.
      const { items, ...rest } = page(records.filter(({ id }) => Number(id) > start))
      const history = items.map(({ id, entry }) => ({ id, ...entry }))
      return [
        200,
        { ...(history.length > 0 && { history }), historyId: String(historyId), ...rest },
      ]
    }
    if (path === '/messages/send') {
      // The raw field is a whole mail in base64url. It is kept as text in sent for the tests, and
      // also delivered as a letter labelled SENT, so it appears in its thread and in the history.
      const { raw, threadId } = JSON.parse(body)
      const text = Buffer.from(raw, 'base64url').toString('utf8')
      sent.push(text)
      const id = deliver({ threadId, labels: ['SENT'], payload: sentPayload(text) })
      return [200, { id: newest(threads.get(id)!).id, threadId: id }]
    }
    // /threads/thread-00001/modify gives the id and "modify"; without the last part, action is
    // undefined and the thread is only read. A path that doesn't match leaves an empty id, finds
    // no thread and ends in the 404.
    const [, id = '', action] = /^\/threads\/([^/]+)(?:\/(\w+))?$/.exec(path) ?? []
    const thread = threads.get(id)
    if (!thread) return GONE
    if (action === 'trash') label(id, ['TRASH'], ['INBOX'])
    if (action === 'modify') {
      const { addLabelIds, removeLabelIds } = JSON.parse(body)
      label(id, addLabelIds, removeLabelIds)
    }
    // The labels were changed on the same message objects, so this answer already shows them,
    // along with the new historyId.
    return [200, { ...threadRecord(id, thread), messages: thread }]
  }

  return {
    deliver,
    label,
    remove,
    answer,
    sent,
    // The labels of all messages in a row, so one can occur more than once. An unknown thread
    // gives undefined, not an empty list.
    labelsOf: (threadId: string) => threads.get(threadId)?.flatMap(({ labelIds }) => labelIds),
    /** Forgets all earlier changes, as after a few weeks: who asks what came after one is refused. */
    forgetHistory(): void {
      // Both numbers end up equal. At 1005 they become 1006: a request from 1005 is refused, while
      // one from 1006, the number that /profile now reports, works.
      oldestKnown = historyId + 1
      historyId += 1
    },
  }
}

function encoded(text: string) {
  return { data: Buffer.from(text).toString('base64url'), size: text.length }
}

/**
 * Fills what the letter leaves out from its number: "00007" gives the subject "Letter 7". Cc and
 * Reply-To appear only if set. The text part is always there, and an HTML part follows even for an
 * empty html string, since only undefined leaves it out.
 */
function payloadOf(letter: Letter, number: string): unknown {
  const { from = `Sender ${number} <sender-${number}@example.com>`, html, attachment } = letter
  const headers = Object.entries({
    From: from,
    To: letter.to ?? MAILBOX_ADDRESS,
    ...(letter.cc && { Cc: letter.cc }),
    ...(letter.replyTo && { 'Reply-To': letter.replyTo }),
    Subject: letter.subject ?? `Letter ${Number(number)}`,
    'Message-ID': `<${number}@example.com>`,
  }).map(([name, value]) => ({ name, value }))
  return {
    mimeType: 'multipart/mixed',
    headers,
    parts: [
      { mimeType: 'text/plain', body: encoded(letter.text ?? '') },
      ...(html === undefined ? [] : [{ mimeType: 'text/html', body: encoded(html) }]),
      ...(attachment
        ? [
            {
              mimeType: 'application/pdf',
              filename: attachment.name,
              partId: '2',
              body: { attachmentId: 'attachment', size: attachment.size },
            },
          ]
        : []),
    ],
  }
}

/**
 * Takes a sent mail apart at its first blank line. Each header must fit on one line, and the body
 * must be base64; it is decoded here and encoded again in the form that other messages have.
 * "Subject: Hello" has its colon at 7, so the value starts at 9.
 */
function sentPayload(text: string): unknown {
  const [head = '', body = ''] = text.split('\r\n\r\n')
  const headers = head.split('\r\n').map((line) => {
    const colon = line.indexOf(': ')
    return { name: line.slice(0, colon), value: line.slice(colon + 2) }
  })
  return {
    mimeType: 'text/plain',
    headers,
    body: encoded(Buffer.from(body, 'base64').toString('utf8')),
  }
}
