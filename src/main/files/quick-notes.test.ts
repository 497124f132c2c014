import {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeFiles } from '../application/test-folder.ts'
import { createTestDesk, PAGE } from './test-desk.ts'

const ROTATE_BYTES = 2 * 1024 * 1024

test('notes go to the active workspace, newest first, whatever else is in the file', async () => {
  const { core, outside, workspaces, handlers } = createTestDesk({ 'agents/registry.json': '' })
  const append = async (text: string) => handlers['kelvo:notesAppend'](PAGE, text)
  const list = async (limit?: unknown) => {
    const answer = await handlers['kelvo:notesList'](PAGE, limit)
    return answer.notes.map((note) => note.text)
  }
  workspaces.addWorkspace({ root: outside })
  await append('in the shop')
  workspaces.setActiveWorkspace('__brackwell__')
  expect(await list()).toEqual([])

  const file = join(core, '.orrelin/notes/notes.jsonl')
  expect(await append('  one\r\ntwo  ')).toMatchObject({ note: { text: 'one\ntwo' }, file })
  appendFileSync(file, '{"text":"no time"}\nno JSON, and no line feed')
  await append('three')
  expect(await list()).toEqual(['three', 'one\ntwo'])
  expect(await list(-5)).toEqual(['three'])

  expect(await append(' ')).toEqual({ ok: false, error: 'empty note' })
  expect(await append('x'.repeat(20_001))).toEqual({
    ok: false,
    error: 'note too long (max 20000 chars)',
  })
})

test('a full ledger is set aside under a free name', async () => {
  const { core, handlers } = createTestDesk({
    '.orrelin/notes/notes.jsonl': '',
    'agents/registry.json': '',
  })
  const folder = join(core, '.orrelin/notes')
  for (const size of [ROTATE_BYTES, ROTATE_BYTES, ROTATE_BYTES - 1]) {
    writeFileSync(join(folder, 'notes.jsonl'), Buffer.alloc(size, '\n'))
    await handlers['kelvo:notesAppend'](PAGE, 'next')
  }
  const archives = readdirSync(folder).filter((name) => name !== 'notes.jsonl')
  expect(archives.map((name) => name.replace(/\d{4}-\d\d-\d\d/, 'DATE')).sort()).toEqual([
    'notes-archive-DATE-1.jsonl',
    'notes-archive-DATE.jsonl',
  ])
})

test('a note does not bring back a workspace folder that is gone, nor a Core', async () => {
  const { core, outside, workspaces, handlers } = createTestDesk()
  expect(await handlers['kelvo:notesAppend'](PAGE, 'lost')).toMatchObject({ ok: false })
  expect(readdirSync(core)).toEqual([])
  workspaces.addWorkspace({ root: outside })
  rmSync(outside, { recursive: true })
  const answer = { ok: false, error: `The folder ${outside} isn't there now` }
  expect(await handlers['kelvo:notesAppend'](PAGE, 'lost')).toEqual(answer)
  expect(existsSync(outside)).toBe(false)
})

test('a folder of notes may lie elsewhere in the approved folders', async () => {
  const { core, handlers } = createTestDesk({
    '.orrelin/x': '',
    'agents/registry.json': '',
    'diary/x': '',
  })
  symlinkSync('../diary', join(core, '.orrelin/notes'))
  const file = join(core, 'diary/notes.jsonl')
  expect(await handlers['kelvo:notesAppend'](PAGE, 'mine')).toMatchObject({ ok: true, file })
  expect(await handlers['kelvo:notesList'](PAGE, 5)).toMatchObject({ notes: [{ text: 'mine' }] })
})

test('a planted link leads no note out of the workspace', async () => {
  const { core, outside, handlers } = createTestDesk({ '.orrelin/x': '' })
  symlinkSync(outside, join(core, '.orrelin/notes'))
  const answer = { ok: false, error: 'Path is outside approved roots' }
  expect(await handlers['kelvo:notesAppend'](PAGE, 'secret')).toEqual(answer)
  expect(await handlers['kelvo:notesList'](PAGE, 5)).toEqual({ ...answer, notes: [] })
  expect(readdirSync(outside)).toEqual([])

  rmSync(join(core, '.orrelin/notes'))
  writeFiles(core, { '.orrelin/notes/other': '', 'plan.md': 'mine' })
  symlinkSync('../../plan.md', join(core, '.orrelin/notes/notes.jsonl'))
  const named = { ok: false, error: expect.stringContaining('.orrelin/notes/notes.jsonl') }
  expect(await handlers['kelvo:notesAppend'](PAGE, 'secret')).toEqual(named)
  expect(readFileSync(join(core, 'plan.md'), 'utf8')).toBe('mine')
})
