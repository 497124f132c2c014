import { describe, expect, test } from 'vitest'
import type { TextFileRead } from '../../shared/files/types.ts'
import {
  changeSession,
  isDirty,
  NEW_SESSION,
  type SessionChange,
  wouldOverwrite,
} from './file-session.ts'

function file(content: string): TextFileRead {
  const size = content.length
  return { ok: true, path: '/w/a', rel: 'a', name: 'a', content, updatedMs: 1, size, isUtf8: true }
}

const read = (content: string, asked = true): SessionChange => ({
  kind: 'read',
  file: file(content),
  asked,
})
const typed = (draft: string): SessionChange => ({ kind: 'typed', draft })
const saved = (sent: string): SessionChange => ({
  kind: 'saved',
  sent,
  result: { ok: true, path: '/w/a', updatedMs: 2, size: sent.length },
})

function sessionAfter(...changes: SessionChange[]) {
  const session = changes.reduce(changeSession, NEW_SESSION)
  const { draft, notice, busy } = session
  return { draft, notice, busy, dirty: isDirty(session), base: session.file?.content }
}

describe('reading a file again', () => {
  test('replaces what nobody edited', () => {
    expect(sessionAfter(read('one'), read('two'))).toMatchObject({ draft: 'two', dirty: false })
  })

  test.each([
    ['one', 'edits-kept'],
    ['two', 'changed-on-disk'],
  ])('keeps unsaved edits when it now holds "%s"', (content, notice) => {
    const session = sessionAfter(read('one'), typed('mine'), read(content))
    expect(session).toMatchObject({ draft: 'mine', dirty: true, notice, base: 'one' })
  })

  test('takes back that it changed once it is as it was', () => {
    const session = sessionAfter(read('one'), typed('mine'), read('two'), read('one', false))
    expect(session).toMatchObject({ draft: 'mine', dirty: true, notice: null })
  })

  test('settles edits that someone else saved alike', () => {
    const session = sessionAfter(read('one'), typed('two'), read('two'))
    expect(session).toMatchObject({ draft: 'two', dirty: false, notice: null })
  })
})

test('what was typed during a save is still unsaved', () => {
  const session = sessionAfter(
    read('one'),
    typed('two'),
    { kind: 'busy' },
    typed('two!'),
    saved('two'),
  )
  expect(session).toMatchObject({ draft: 'two!', dirty: true, busy: false, base: 'two' })
})

test.each([
  ['mine, and more', true],
  ['one', false],
  ['theirs', false],
])('a save that meets "theirs" asks about "%s", typed meanwhile: %s', (draft, asks) => {
  const conflict: SessionChange = { kind: 'conflict', file: file('theirs') }
  const changes = [read('one'), typed('mine'), { kind: 'busy' } as const, typed(draft), conflict]
  const session = changes.reduce(changeSession, NEW_SESSION)
  expect(session.conflict !== null).toBe(asks)
  expect(session).toMatchObject({ draft: asks ? draft : 'theirs', busy: false })
})

test('a failed save keeps the draft to be saved, and says why whatever changes on disk', () => {
  const failed: SessionChange = { kind: 'failed', message: 'disk full' }
  const changes = [read('one'), typed('two'), { kind: 'busy' } as const, failed]
  expect(sessionAfter(...changes)).toMatchObject({ draft: 'two', dirty: true, busy: false })
  expect([...changes, read('one', false)].reduce(changeSession, NEW_SESSION).error).toBe(
    'disk full',
  )
})

test.each([
  ['one', 'edits-restored'],
  ['newer', 'changed-on-disk'],
])('edits of a former run come back onto "%s"', (content, notice) => {
  const unsaved = { draft: 'mine', content: 'one' }
  const session = sessionAfter({ kind: 'read', file: file(content), asked: true, unsaved })
  expect(session).toMatchObject({ draft: 'mine', dirty: true, notice, base: 'one' })
})

test.each([
  ['one', false],
  ['mine', false],
  ['theirs', true],
])('a save over "%s" would lose another writer’s text: %s', (onDisk, expected) => {
  const session = [read('one'), typed('mine')].reduce(changeSession, NEW_SESSION)
  expect(wouldOverwrite(session, 'mine', file(onDisk))).toBe(expected)
})
