/*
 * Feeds hand-made Gmail messages to the parser and the thread summary, and checks how text is
 * decoded, how odd or oversized input is borne, and how people are counted.
 */
import { expect, it } from 'vitest'
import { parseGmailMessage, threadMetaFromMessages } from './message.ts'

/**
 * Gmail carries the content of a part in base64url.
 */
const encoded = (text: string) => ({ data: Buffer.from(text).toString('base64url') })

it('reads the texts, the HTML and the attachments of a message', () => {
  const message = parseGmailMessage({
    id: 'm',
    snippet: 'It&#39;s &lt;b&gt; &amp;amp;',
    payload: {
      headers: [{ name: 'SUBJECT', value: 'Hello' }],
      parts: [
        { mimeType: 'text/plain', body: encoded('Grüße') },
        { mimeType: 'TEXT/PLAIN', filename: 'inline.txt', body: encoded('More') },
        { parts: [{ mimeType: 'text/html', body: encoded('<p onclick="x()">Hi</p>') }] },
        { filename: 'a.pdf', partId: '3', body: { attachmentId: 'x', size: 7 } },
      ],
    },
  })
  // The snippet is unescaped once only, so `&amp;amp;` ends as `&amp;`. A text part with a
  // filename but no attachment id joins the body, and an attachment without a type gets the
  // general one.
  expect(message).toMatchObject({
    subject: 'Hello',
    snippet: "It's <b> &amp;",
    bodyText: 'Grüße\nMore',
    bodyHtml: '<p>Hi</p>',
    attachments: [{ filename: 'a.pdf', mimeType: 'application/octet-stream', sizeBytes: 7 }],
    ts: null,
  })
})

// Bytes that aren't UTF-8 become replacement characters instead of an error. The HTML row holds
// 2,000,000 characters, four times the limit checked below.
it.each([
  ['no parts at all', {}, ''],
  [
    'bytes that are no text',
    { mimeType: 'text/plain', body: { data: '__79' } },
    '\ufffd\ufffd\ufffd',
  ],
  ['2 MB of HTML', { mimeType: 'text/html', body: encoded('<b>x'.repeat(500_000)) }, ''],
])('stands %s', (_name, payload, bodyText) => {
  const message = parseGmailMessage({ id: 'm', payload })
  expect(message.bodyText).toBe(bodyText)
  expect(message.bodyHtml!.length).toBeLessThanOrEqual(500_000)
})

it('names a thread by its first subject and at most twelve people, each once', () => {
  const crowd = Array.from({ length: 1000 }, (_, number) => `p${number}@example.com`).join(', ')
  // The subject's length serves as the date: an empty one gives 0 and "Late" gives 4, which is the
  // `lastTs` expected below.
  const message = (from: string, to: string, subject: string) =>
    parseGmailMessage({
      internalDate: String(subject.length),
      labelIds: ['INBOX'],
      payload: {
        headers: Object.entries({ from, to, subject }).map(([name, value]) => ({ name, value })),
      },
    })
  const messages = [
    message('Ann <a@b.example>', '', ''),
    message('"vip@c.example, Eve" <eve@d.example>', '', ''),
    message('ann <A@b.example>', crowd, 'Late'),
  ]
  const meta = threadMetaFromMessages({ id: 'thread' }, messages)
  expect(meta).toMatchObject({ subject: 'Late', lastTs: 4, labels: ['INBOX'], messageCount: 3 })
  // Ann's second spelling differs only in letter case and adds nobody. The address inside Eve's
  // quoted name isn't taken for a person, so the crowd starts at the third place.
  expect(meta.participants.slice(0, 3)).toEqual([
    'Ann <a@b.example>',
    '"vip@c.example, Eve" <eve@d.example>',
    'p0@example.com',
  ])
  // Two senders and the first ten of the crowd fill the twelve places.
  expect(meta.participants).toHaveLength(12)

  // A sender without an @ in its address still counts as a person.
  const returned = message('Mail System <MAILER-DAEMON>', 'me@b.example', 'Undelivered')
  const people = ['Mail System <MAILER-DAEMON>', 'me@b.example']
  expect(threadMetaFromMessages({ id: 'thread' }, [returned]).participants).toEqual(people)
})
