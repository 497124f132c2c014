import { expect, it } from 'vitest'
import type { MailMessage } from '../../shared/mail/types.ts'
import {
  close,
  type Drafts,
  discard,
  fillRecipients,
  type MailDraft,
  moveToLeaving,
  NO_DRAFTS,
  noteHandedOver,
  open,
  openKept,
  restore,
  shownDraft,
  takeOver,
  untouchedAnswer,
  write,
} from './drafts.ts'
import { createDraftsStore } from './drafts-store.ts'

function draft(body: string, threadId = ''): MailDraft {
  const mode = threadId ? 'reply' : 'new'
  const to = 'a@b.example'
  return { mode, threadId, threadSubject: '', to, foundTo: '', cc: '', subject: '', body }
}

const untouched = (threadId: string) => ({ ...draft('', threadId), to: '' })
const settled = () => new Promise((resolve) => setTimeout(resolve))
const shownBody = (drafts: Drafts) => shownDraft(drafts)?.body

it('keeps a draft for each thread and one for a new message', () => {
  let drafts = write(NO_DRAFTS, draft('To thread 1', 'thread-1'))
  drafts = write(close(drafts), draft('New'))
  drafts = open(close(drafts), draft('', 'thread-1'))
  expect(shownBody(drafts)).toBe('To thread 1')
  drafts = discard(drafts)
  expect(shownBody(open(drafts, draft('')))).toBe('New')
  expect(shownBody(open(drafts, draft('', 'thread-1')))).toBe('')
})

it('shows what comes back, but never in the place of other words', () => {
  const held = moveToLeaving(write(NO_DRAFTS, draft('Taken back')), 'id')
  expect(shownDraft(held)).toBeNull()
  const takenBack = restore(held, 'id', 'taken back')
  expect(shownBody(takenBack)).toBe('Taken back')
  // Whoever has just opened an answer would else type its first words as single keys.
  const answer = open(held, { ...draft('', 'thread-1'), to: '' })
  expect(takenBack.visits).toBe(0)
  expect(restore(answer, 'id', 'taken back')).toMatchObject({ shown: 'new', visits: 1 })

  // Nobody waits for it then: what is typed next is meant for whom the open answer names.
  const refused = restore(answer, 'id', 'not sent')
  expect(refused).toMatchObject({ shown: 'thread-1', kept: [{ draft: { body: 'Taken back' } }] })
  expect(shownBody(restore(held, 'id', 'not sent'))).toBe('Taken back')

  for (const other of [draft('Half written'), draft('Half written', 'thread-1')]) {
    const offered = restore(write(held, other), 'id', 'taken back')
    expect(shownBody(offered)).toBe('Half written')
    expect(offered.kept).toMatchObject([{ draft: { body: 'Taken back' } }])
    const opened = openKept(offered, 0)
    expect(shownBody(opened)).toBe('Taken back')
    const all = [...opened.kept.map(({ draft }) => draft), ...Object.values(opened.written)]
    expect(all.map(({ body }) => body).sort()).toEqual(['Half written', 'Taken back'])
  }
})

it('fills in a recipient that was looked up, unless one was typed', () => {
  const fresh = { ...draft('Words', 'thread-1'), to: '' }
  const opened = write(write(NO_DRAFTS, fresh), draft('New'))
  const found = fillRecipients(opened, 'thread-1', 'ann@b.example')
  expect(found.written['thread-1']?.to).toBe('ann@b.example')
  expect(shownBody(found)).toBe('New')
  expect(fillRecipients(found, 'thread-1', 'late@b.example')).toBe(found)
  expect(fillRecipients(found, 'thread-2', 'late@b.example')).toBe(found)
})

it.each([
  ['a recipient that was looked up', {}, false],
  ['another recipient', { to: 'colleague@b.example' }, true],
  ['no recipient any more', { to: '' }, true],
  ['a copy to somebody', { cc: 'colleague@b.example' }, true],
])('keeps a closed answer without a word: %s', (_name, change, isKept) => {
  const opened = open(NO_DRAFTS, { ...draft('', 'thread-1'), to: '' })
  const found = fillRecipients(opened, 'thread-1', 'client@b.example')
  const closed = close(write(found, { ...shownDraft(found)!, ...change }))
  expect(Object.keys(closed.written)).toEqual(isKept ? ['thread-1'] : [])
  expect(fillRecipients(closed, 'thread-1', 'client@b.example')).toBe(closed)
})

it.each([
  ['nothing', {}, 'boss@b.example'],
  ['words', { body: 'Dear client' }, 'client@b.example'],
  ['another recipient', { to: 'colleague@b.example' }, 'colleague@b.example'],
  ['a copy to somebody', { cc: 'colleague@b.example' }, 'client@b.example'],
])('an answer that was left with %s goes to the right one later', (_name, change, expected) => {
  const fresh = { ...draft('', 'thread-1'), to: '' }
  const found = fillRecipients(open(NO_DRAFTS, fresh), 'thread-1', 'client@b.example')
  const left = write(found, { ...shownDraft(found)!, ...change })
  // Another thread is answered, and the boss writes in the first one meanwhile.
  const later = open(open(left, draft('', 'thread-2')), fresh)
  const answer = (drafts: Drafts) =>
    shownDraft(fillRecipients(drafts, 'thread-1', 'boss@b.example'))
  expect(answer(later)).toMatchObject({ ...change, to: expected })

  // The same when it was left in a window that has closed, or before a restart.
  expect(answer(open(takeOver(NO_DRAFTS, left), fresh))).toMatchObject({ ...change, to: expected })

  // Beside one that stands open it is only offered.
  const begun = fillRecipients(open(NO_DRAFTS, fresh), 'thread-1', 'boss@b.example')
  const both = takeOver(begun, left)
  expect(answer(both)).toMatchObject({ to: 'boss@b.example', cc: '', body: '' })
  expect(both.kept).toMatchObject(Object.keys(change).length > 0 ? [{ draft: change }] : [])
})

it('an open answer goes to whoever wrote last for as long as nothing is changed', () => {
  const fresh = { ...draft('', 'thread-1'), to: '' }
  const found = fillRecipients(open(NO_DRAFTS, fresh), 'thread-1', 'client@b.example')
  expect(untouchedAnswer(found)).toBe('thread-1')
  const later = fillRecipients(found, 'thread-1', 'boss@b.example')
  expect(shownDraft(later)).toMatchObject({ to: 'boss@b.example' })
  const written = write(found, { ...shownDraft(found)!, body: 'Dear client' })
  expect(untouchedAnswer(written)).toBeNull()
  expect(fillRecipients(written, 'thread-1', 'boss@b.example')).toBe(written)
  // Whoever takes all words back is about to write others, to the same person.
  const emptied = write(written, { ...shownDraft(written)!, body: '' })
  expect(untouchedAnswer(emptied)).toBeNull()
  expect(fillRecipients(emptied, 'thread-1', 'boss@b.example')).toBe(emptied)
})

/** Windows on the same kept texts, each of which can end. */
function createWindows(
  kept = new Map<string, string>(),
  sent: Partial<MailMessage>[] = [],
  save = async () => true,
) {
  const turns = new Map<string, Promise<unknown>>()
  const threads = () => sent.map(({ ts }, index) => ({ id: String(index), lastTs: ts }))
  const bridge = {
    openPageState: async () => ({ texts: [], items: [...kept.keys()] }),
    mailList: async () => ({ ok: true, threads: threads(), total: 1 }),
    mailThread: async (id: string) => ({ ok: true, thread: { messages: [sent[Number(id)]] } }),
  }
  const storage = {
    load: async (key: string) => kept.get(key) ?? null,
    write: (key: string, text: string | (() => string)) =>
      void kept.set(key, typeof text === 'string' ? text : text()),
    remove: (key: string) => void kept.delete(key),
    flush: () => {},
    save,
  }
  return function openWindow() {
    let end = () => {}
    const ended = new Promise<void>((resolve) => {
      end = resolve
    })
    const request = (name: string, work: () => Promise<unknown>) => {
      const turn = (turns.get(name) ?? Promise.resolve()).then(() => Promise.race([work(), ended]))
      turns.set(name, turn)
      return turn
    }
    const locks = { request } as unknown as LockManager
    const parts = { storage, bridge, locks, wait: async () => {} }
    return { drafts: createDraftsStore(parts as never), end }
  }
}

it('leaves the drafts of other windows to them until they close', async () => {
  const openWindow = createWindows()
  const [first, second] = [openWindow(), openWindow()]
  first.drafts.change((drafts) => moveToLeaving(write(drafts, draft('Held back')), 'x'))
  first.drafts.change((drafts) => write(drafts, draft('In the first')))
  second.drafts.change((drafts) => write(drafts, draft('In the second')))
  await second.drafts.awaitLeftBehind()
  await settled()
  expect(second.drafts.get()).toMatchObject({ kept: [], leaving: [] })

  first.end()
  await expect.poll(() => second.drafts.get().kept).toHaveLength(2)
  expect(shownBody(second.drafts.get())).toBe('In the second')
  const third = openWindow()
  second.end()
  await third.drafts.awaitLeftBehind()
  await expect.poll(() => third.drafts.get().kept).toHaveLength(3)
  expect(third.drafts.get().shown).toBeNull()
})

it('leaves a letter that came back in sight until the operator closes it', () => {
  const refused = write(NO_DRAFTS, draft('Not sent', 'thread-1'))
  const offered = (drafts: Drafts) => drafts.kept.map(({ draft }) => draft.body)
  const answering = open(NO_DRAFTS, untouched('thread-2'))
  const [elsewhere, restarted, beside] = [
    open(refused, untouched('thread-2')),
    takeOver(NO_DRAFTS, refused),
    takeOver(answering, refused),
  ]
  for (const drafts of [elsewhere, restarted, beside]) {
    expect(offered(drafts)).toEqual(['Not sent'])
    expect(shownBody(open(drafts, untouched('thread-1')))).toBe('Not sent')
  }
  expect(restarted.shown).toBeNull()
  expect(beside).toMatchObject({ shown: 'thread-2', visits: answering.visits })

  // Whoever leaves an answer of their own for another one knows that it is there.
  const another = write(elsewhere, draft('Half written', 'thread-2'))
  expect(offered(open(another, untouched('thread-3')))).toEqual(['Not sent'])
  for (const closed of [close(refused), takeOver(NO_DRAFTS, close(refused))]) {
    expect(closed).toMatchObject({ shown: null, kept: [] })
    expect(shownBody(open(closed, untouched('thread-1')))).toBe('Not sent')
  }
})

it('loses and doubles nothing when the app ends while drafts are taken over', async () => {
  const left = {
    written: { new: draft('Half written') },
    kept: [{ draft: draft('Taken back') }],
    leaving: [{ id: 'x', draft: draft('Held back', 'thread-1'), leftAt: null }],
  }
  const kept = new Map([['orrelin-os.mail.drafts.v1:old', JSON.stringify(left)]])
  const interrupted = createWindows(kept, [], () => new Promise(() => {}))()
  await interrupted.drafts.awaitLeftBehind()
  await expect.poll(() => kept.size).toBe(2)
  expect(kept.has('orrelin-os.mail.drafts.v1:old')).toBe(true)

  const [[, old], [, copy]] = [...kept] as [[string, string], [string, string]]
  const found = new Map([['orrelin-os.mail.drafts.v1:old', old]])
  const { drafts } = createWindows(found)()
  await drafts.awaitLeftBehind()
  await expect.poll(() => drafts.get().leaving.length + found.size).toBe(1)
  // One after the other, the first wholly settled.
  found.set('orrelin-os.mail.drafts.v1:copy', copy)
  await drafts.awaitLeftBehind()
  await expect.poll(() => found.size).toBe(1)
  await expect.poll(() => drafts.get().leaving).toEqual([])
  const { written, kept: offered } = drafts.get()
  const all = [...Object.values(written), ...offered.map(({ draft }) => draft)]
  expect(all.map(({ body }) => body).sort()).toEqual(['Half written', 'Held back', 'Taken back'])
})

const now = Date.now()
const words = { subject: '', bodyText: 'Hi\r\nthere!' }
const copy = { labels: ['SENT'], to: 'A@b.example', ...words, ts: now }
it.each([
  ['was still held back', null, copy, { shown: 'Hi there!' }],
  ['was sent', now + 500, copy, {}],
  ['left without a trace', 5, { ...copy, ts: 1, bodyText: 'Hi' }, { kept: 'Hi there!' }],
  ['was answered', 5, { ...copy, labels: ['INBOX'] }, { kept: 'Hi there!' }],
  ['went to somebody else', 5, { ...copy, to: 'c@b.example' }, { kept: 'Hi there!' }],
  ['was about something else', 5, { ...copy, subject: 'Crane' }, { kept: 'Hi there!' }],
])('settles a message of a page that ended: it %s', async (_name, leftAt, sent, outcome) => {
  const stored = { leaving: [{ id: 'x', draft: draft('Hi there!'), leftAt }], written: 7 }
  const kept = new Map([['orrelin-os.mail.drafts.v1:old', JSON.stringify(stored)]])
  const { drafts } = createWindows(kept, [sent])()
  await drafts.awaitLeftBehind()
  await expect.poll(() => kept.has('orrelin-os.mail.drafts.v1:old')).toBe(false)
  await expect.poll(() => drafts.get().leaving).toEqual([])
  expect({
    shown: shownBody(drafts.get()),
    kept: drafts.get().kept[0]?.draft.body,
  }).toEqual({ shown: undefined, kept: undefined, ...outcome })
})

it('forgets a message of uncertain fate when a sync brings it', async () => {
  const sent: Partial<MailMessage>[] = []
  const { drafts } = createWindows(new Map(), sent)()
  const answer = draft('Hi there!', 'thread-1')
  drafts.change((state) => noteHandedOver(moveToLeaving(write(state, answer), 'x'), 'x', now))
  drafts.change((state) => restore(state, 'x', 'maybe sent'))
  // The same words went to the same person in another thread.
  sent.push({ ...copy, threadId: 'thread-2' })
  await drafts.dropSent()
  expect(drafts.get().kept).toMatchObject([{ mayBeSentAt: now }])
  sent.push({ ...copy, threadId: 'thread-1' })
  await drafts.dropSent()
  expect(drafts.get().kept).toEqual([])
})
