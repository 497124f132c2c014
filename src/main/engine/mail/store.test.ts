import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { MailThreadMeta } from '../../../shared/mail/types.ts'
import { temporaryFolder } from '../../application/test-folder.ts'
import { storedMessage } from './message.ts'
import {
  applyLocalLabelChange,
  getThread,
  readState,
  upsertThreads,
  writeLabels,
  writeState,
  writeThreadMessages,
} from './store.ts'
import { listThreads, listThreadsInTurns } from './thread-list.ts'

let folder: string

beforeEach(() => {
  folder = join(temporaryFolder(), 'mail')
  vi.stubEnv('ORRELIN_MAIL_DIR', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
})

function meta(number: number, fields: Partial<MailThreadMeta> = {}): MailThreadMeta {
  return {
    id: `thread-${number}`,
    historyId: '1',
    subject: `Subject ${number}`,
    snippet: '',
    participants: ['Ann <ann@example.com>'],
    labels: ['INBOX'],
    lastTs: number,
    unread: false,
    messageCount: 1,
    ...fields,
  }
}

function listed(options: Parameters<typeof listThreads>[0]): string[] {
  return listThreads(options).threads.map(({ id }) => id.replace('thread-', ''))
}

it('lists the newest of a label and of a text, whatever their letter case', () => {
  writeLabels({ Label_7: { name: 'Invoices', type: 'user' } })
  upsertThreads([
    meta(1, { labels: ['INBOX', 'Label_7'], snippet: 'the BOAT is here' }),
    meta(3, { labels: ['Label_7'], subject: 'A boat' }),
    meta(2, { participants: ['Boatswain <b@example.com>'] }),
    meta(9, { id: 'too.short' }),
  ])
  expect(listed({})).toEqual(['3', '2', '1'])
  expect(listed({ label: 'inbox' })).toEqual(['2', '1'])
  expect(listed({ label: 'invoices' })).toEqual(['3', '1'])
  expect(listed({ q: 'boat' })).toEqual(['3', '2', '1'])
  expect(listed({ label: 'INBOX', q: 'is here' })).toEqual(['1'])
})

it('answers between one thread and 500, and counts them all', () => {
  upsertThreads(Array.from({ length: 520 }, (_, number) => meta(number)))
  const answered = (limit: number) => {
    const result = listThreads({ limit })
    return [result.threads.length, result.ok && result.total]
  }
  expect([0, 10_000, -3, 7].map(answered)).toEqual([
    [50, 520],
    [500, 520],
    [1, 520],
    [7, 520],
  ])
})

it('finds what a damaged line said in the file of its thread', async () => {
  const message = storedMessage({ id: 'm', from: 'b@example.com', subject: 'Kept', ts: 5 })
  writeThreadMessages('thread-5', { messages: [message] })
  const [twice, later] = [meta(1), meta(1, { subject: 'Later' })]
  const lines = [JSON.stringify(twice), '{"id":"thread-5","subj', JSON.stringify(later), '', '{}']
  writeFileSync(join(folder, 'threads.jsonl'), lines.join('\n'))

  expect((await listThreadsInTurns()).threads.map(({ subject }) => subject)).toEqual([
    'Kept',
    'Later',
  ])
  expect(readFileSync(join(folder, 'threads.jsonl'), 'utf8')).not.toContain('subj"')
  upsertThreads(meta(2))
  const saved = readFileSync(join(folder, 'threads.jsonl'), 'utf8').trim().split('\n')
  expect(saved.map((line) => JSON.parse(line).subject)).toEqual(['Kept', 'Subject 2', 'Later'])
})

it('never takes what it cannot read for an empty store', () => {
  mkdirSync(join(folder, 'threads.jsonl'), { recursive: true })
  mkdirSync(join(folder, 'state.json'))
  expect(upsertThreads(meta(1))).toMatchObject({ error: /^index-write-failed:EISDIR/ })
  expect(writeState({ historyId: '5' })).toMatchObject({ error: /^state-write-failed:EISDIR/ })
})

it('keeps the fields of the state that a write does not name, and sets a damaged one aside', () => {
  writeState({ historyId: '5' })
  writeState({ lastSyncAt: 'now' })
  expect(readState()).toEqual({ historyId: '5', lastSyncAt: 'now' })
  writeFileSync(join(folder, 'state.json'), '{"historyId": "5", "la')
  expect(writeState({ email: 'a@example.com' })).toMatchObject({
    state: { email: 'a@example.com' },
  })
  const aside = readdirSync(folder).find((name) => name.startsWith('state.json.corrupt-'))!
  expect(readFileSync(join(folder, aside), 'utf8')).toContain('"5"')
})

it('changes labels in the index and in the messages', () => {
  writeThreadMessages('thread-2', { messages: [storedMessage({ id: 'm', labels: ['INBOX'] })] })
  upsertThreads([meta(1), meta(2), meta(3)])
  const both = { add: ['UNREAD', 'STARRED'], remove: ['UNREAD', 'INBOX'] }
  expect(applyLocalLabelChange('thread-2', both)).toEqual({ ok: true, found: true })
  expect(getThread('thread-2')).toMatchObject({
    thread: { messages: [{ labels: ['STARRED'] }], meta: { labels: ['STARRED'], unread: false } },
  })
  expect(listed({ label: 'INBOX' })).toEqual(['3', '1'])
  expect(applyLocalLabelChange('thread-4', both)).toEqual({ ok: true, found: false })
})

it('leaves threads alone that were changed since the provider was asked', () => {
  upsertThreads([meta(1), meta(2)])
  const askedAt = new Map([meta(1), meta(2)].map(({ id }) => [id, Date.now()]))
  applyLocalLabelChange('thread-1', { remove: ['INBOX'] })
  expect(upsertThreads([meta(1), meta(2)], askedAt)).toMatchObject({ outdated: ['thread-1'] })
  expect(listed({ label: 'INBOX' })).toEqual(['2'])
  // The clock was ahead, and is right again.
  upsertThreads({ id: 'thread-1', changedAt: Date.now() + 86_400_000 })
  expect(upsertThreads([meta(1)], askedAt)).toMatchObject({ outdated: [] })
})

it('is closed to others, and refuses to lie in a repository', () => {
  upsertThreads(meta(1))
  const modes = ['.', 'messages', 'threads.jsonl'].map(
    (name) => statSync(join(folder, name)).mode & 0o777,
  )
  expect(modes).toEqual([0o700, 0o700, 0o600])

  const repository = join(folder, '..')
  mkdirSync(join(repository, '.git'))
  expect(upsertThreads(meta(2))).toEqual({
    ok: false,
    error: `mail-dir-inside-git-repo:${repository}`,
  })
  expect(listed({})).toEqual(['1'])
})

it('takes over the lock of a script that was killed', () => {
  upsertThreads(meta(1))
  // No process has this number.
  writeFileSync(join(folder, 'store.lock'), `${2 ** 30} abcdef`)
  expect(upsertThreads(meta(2))).toMatchObject({ total: 2 })
  expect(readdirSync(folder).sort()).toEqual(['messages', 'threads.jsonl'])
})

it.each(['short', '../../../etc', 'thread 000001', 'a'.repeat(65)])('refuses the id %s', (id) => {
  const refused = { ok: false, error: 'bad-thread-id' }
  expect([
    getThread(id),
    applyLocalLabelChange(id, {}),
    writeThreadMessages(id, { messages: [] }),
  ]).toEqual([refused, refused, refused])
})
