import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { Answer } from '../../../../stand-ins/google-mail.ts'
import { performMailAction } from './actions.ts'
import { requireOk } from './folder.ts'
import { buildMime } from './mime.ts'
import { getThread, writeThreadMessages } from './store.ts'
import { runSync } from './sync.ts'
import { createMailWorld } from './test-mail.ts'
import { listThreads } from './thread-list.ts'

/**
 * `journal` reads the file anew at each call, so call it after the actions it should show. Without
 * the trim, the final newline would give an empty last line, which `JSON.parse` refuses.
 */
async function createWorldWithLetter(letter = {}) {
  const world = await createMailWorld()
  const threadId = world.mailbox.deliver(letter)
  await runSync()
  const journal = () => readFileSync(join(world.folder, 'actions.jsonl'), 'utf8').trim().split('\n')
  return { ...world, threadId, journal }
}

it('changes labels there and here, and notes it', async () => {
  const { mailbox, threadId, journal } = await createWorldWithLetter()
  const label = (name: string, create: boolean) =>
    performMailAction({ action: 'label-add', threadId, label: name, create })
  expect(await performMailAction({ action: 'archive', threadId })).toEqual({ ok: true, threadId })
  expect(await label('invoices', false)).toMatchObject({ labelId: 'Label_1' })
  // Without `create`, an unknown name is an error and changes nothing, so Boats gets its id only
  // from the next call.
  expect(await label('Boats', false)).toEqual({ ok: false, error: 'unknown-label:Boats' })
  expect(await label('Boats', true)).toMatchObject({ labelId: 'Label_2' })
  // System labels match in any letter case and are answered in capitals.
  expect(await label('starred', false)).toMatchObject({ labelId: 'STARRED' })
  const labels = ['UNREAD', 'Label_1', 'Label_2', 'STARRED']
  expect(mailbox.labelsOf(threadId)).toEqual(labels)
  expect(listThreads().threads[0]).toMatchObject({ labels })
  // Five actions give five lines. The third is the refused Boats, as failures are noted too.
  expect(journal().map((line) => JSON.parse(line).ok)).toEqual([true, true, false, true, true])
})

it('answers the sender in the thread, and shows the answer at once', async () => {
  const { mailbox, threadId } = await createWorldWithLetter({
    from: 'Jörg Müller <j@example.com>',
    subject: 'Größe',
  })
  const body = 'Gerne!'
  const sent = await performMailAction({ action: 'send-reply', threadId, body })
  expect(sent).toMatchObject({ ok: true, threadId, subject: 'Re: Größe' })
  // `btoa` takes only characters up to U+00FF, so `unescape(encodeURIComponent(...))` first turns
  // the text into one character per UTF-8 byte. In the recipient only the name is encoded, while
  // the address stays readable.
  expect(mailbox.sent[0]!.split('\r\n')).toEqual([
    'From: dana@harbor.example',
    `To: =?UTF-8?B?${btoa(unescape(encodeURIComponent('Jörg Müller')))}?= <j@example.com>`,
    `Subject: =?UTF-8?B?${btoa(unescape(encodeURIComponent('Re: Größe')))}?=`,
    expect.stringMatching(/^Date: .* GMT$/),
    'In-Reply-To: <00001@example.com>',
    'References: <00001@example.com>',
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset="UTF-8"',
    'Content-Transfer-Encoding: base64',
    '',
    btoa(body),
  ])
  // No sync runs after the send, so the second message can only come from the local write. The
  // empty object accepts whatever the first message is, but the array still demands exactly two.
  expect(getThread(threadId)).toMatchObject({
    thread: { messages: [{}, { bodyText: body, optimistic: true }], meta: { messageCount: 2 } },
  })
})

const broken = { error: { message: 'Broken' } }
// A 400 settles that nothing was sent. A 500 or a lost connection leaves that open, so only those
// two rows expect `mayBeSent`.
it.each([
  ['refused', [400, broken] as const, { error: 'Broken' }],
  ['answered by a failure', [500, broken] as const, { error: 'Broken', mayBeSent: true }],
  ['not answered', 'cut off' as const, { mayBeSent: true }],
])('sends once, and tells whether a message %s may be out', async (_name, mishap, failure) => {
  const { google, mailbox, journal } = await createWorldWithLetter()
  google.behavior.mishap = (request) =>
    request.endsWith('/send') ? (mishap as Answer | 'cut off') : undefined
  const letter = { action: 'send-new', to: 'b@example.com', subject: 'Hi', body: 'x' } as const
  const error = expect.any(String)
  // The first two rows replace `error` by their exact text, while the cut-off row accepts any
  // string. In the 400 row, an answer with `mayBeSent: true` would fail this comparison.
  expect(await performMailAction(letter)).toEqual({ ok: false, error, ...failure })
  // A send must not be repeated by itself, since a second request could deliver the letter twice.
  expect(google.requests.filter((request) => request.endsWith('/send'))).toHaveLength(1)
  expect(JSON.parse(journal()[0]!)).toMatchObject({
    action: 'send-new',
    ok: false,
  })
  google.behavior.mishap = () => undefined
  expect(await performMailAction(letter)).toMatchObject({ ok: true, to: 'b@example.com' })
  expect(mailbox.sent).toHaveLength(1)
  // The new letter is listed under SENT though no sync has run since it was sent.
  expect(listThreads({ label: 'SENT' }).threads[0]).toMatchObject({ subject: 'Hi', snippet: 'x' })
})

it('gives a header no second line, and a body lines of 76 characters', () => {
  const mime = buildMime({
    to: 'a@b.example',
    subject: 'One\r\nBcc: x@y.example',
    body: 'x'.repeat(60),
  })
  // The line break becomes a space, so the Bcc text stays part of the subject and adds no
  // recipient.
  expect(mime).toContain('\r\nSubject: One Bcc: x@y.example\r\n')
  const [, body = ''] = mime.split('\r\n\r\n')
  // 60 characters make 80 in base64, which are split into 76 and 4.
  expect(body.split('\r\n').map((line) => line.length)).toEqual([76, 4])
  // The comma inside the quotes belongs to a name and must not split the list. The third address
  // has no name and stays bare.
  const crowd = 'Ä <a@b.example>, "Ö, Ü" <c@d.example>, e@f.example'
  expect(buildMime({ to: crowd, subject: '', body: '' })).toContain(
    'To: =?UTF-8?B?w4Q=?= <a@b.example>, =?UTF-8?B?w5YsIMOc?= <c@d.example>, e@f.example\r\n',
  )
})

it('asks the mailbox whom to answer when the letter was synced before that was kept', async () => {
  const { google, mailbox, threadId } = await createWorldWithLetter({
    from: 'Form <noreply@forms.example>',
    replyTo: '"Diaz, Carla" <Carla@example.com>',
  })
  const [letter] = requireOk(getThread(threadId)).thread.messages
  // Taking `replyTo` out of the stored letter recreates one that was synced before the field was
  // kept.
  const { replyTo: _forgotten, ...earlier } = letter!
  writeThreadMessages(threadId, { messages: [earlier] })
  const answer = () => performMailAction({ action: 'send-reply', threadId, body: 'Gladly' })

  // With the thread's request refused, the reply address can't be learnt. The reply must then fail
  // rather than go to the noreply sender.
  google.behavior.mishap = (request) => (request.endsWith(threadId) ? [403, broken] : undefined)
  expect(await answer()).toEqual({ ok: false, error: 'Broken' })
  google.behavior.mishap = () => undefined
  expect(await answer()).toMatchObject({ to: '"Diaz, Carla" <Carla@example.com>' })
  // One letter for two attempts: the refused one sent nothing.
  expect(mailbox.sent).toHaveLength(1)
})

it('names the newest letter that has an id, also in a second answer and beside a draft', async () => {
  const { mailbox, threadId } = await createWorldWithLetter()
  mailbox.deliver({ threadId, labels: ['DRAFT'], text: 'Half a thought' })
  await runSync()
  // The draft is neither counted nor used for the snippet, though it is the newer message.
  expect(listThreads().threads[0]).toMatchObject({
    snippet: 'Words of letter 1',
    messageCount: 1,
  })
  // After the first reply the thread ends in a local copy of it, yet the second reply must still
  // refer to the delivered letter.
  for (const body of ['One', 'Two']) {
    await performMailAction({ action: 'send-reply', threadId, body })
    expect(mailbox.sent.at(-1)).toContain(
      'In-Reply-To: <00001@example.com>\r\nReferences: <00001@example.com>\r\n',
    )
  }
})
