import { readdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Page } from '../../host/api.ts'
import type { DamagedRecord, PageStateChange } from '../../shared/page-state/types.ts'
import { formatEdit, parseEdit } from '../../shared/page-state/unsaved-edit.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createPageState } from './index.ts'
import { createKeptFiles } from './kept-files.ts'
import { createKeptTexts } from './kept-texts.ts'
import { createUnsavedEdits } from './unsaved-edits.ts'

const LIMITS = { count: 2, textLength: 20, totalLength: 30 }
const LAYOUT = 'orrelin-os.layout.v1'
const EDIT = 'orrelin-os.unsaved-edit.v1:/business/plan.md'

const open = (folder: string, onDamaged: (record: DamagedRecord) => void = () => {}) =>
  createKeptTexts(createKeptFiles(folder, onDamaged), LIMITS)
const whole = (insert: string, id = 'one'): PageStateChange => ({
  id,
  after: null,
  from: 0,
  to: 0,
  insert,
})

test('the next app finds every text, in private files whose names tell nothing', async () => {
  const folder = join(temporaryFolder(), 'state')
  const texts = open(folder)
  await texts.change(LAYOUT, whole('tabs'))
  await texts.change(EDIT, whole('my words\n'))
  await texts.change(EDIT, { id: 'two', after: 'one', from: 3, to: 8, insert: '😀' })

  writeFileSync(join(folder, 'left-by-a-killed-app.tmp'), 'my wo')
  const next = open(folder)
  expect(await next.list()).toEqual({ texts: [[LAYOUT, 'tabs']], items: [EDIT] })
  expect(await next.read(EDIT)).toBe('my 😀\n')
  const names = readdirSync(folder)
  expect(names.map((name) => /^[0-9a-f]{64}$/.test(name))).toEqual([true, true])
  const modes = [folder, ...names.map((name) => join(folder, name))].map(
    (path) => statSync(path).mode & 0o777,
  )
  expect(modes).toEqual([0o700, 0o600, 0o600])

  await next.change(EDIT, null)
  expect(await open(folder).list()).toMatchObject({ items: [] })
})

test('a save drops what was kept of its words and nothing newer, which other windows hear once', async () => {
  const heard: unknown[] = []
  const app = {
    startup: { USER_DATA: temporaryFolder() },
    sendToAllWindows: (_channel: string, change: unknown, except: unknown) =>
      heard.push([change, except]),
  }
  const { handlers, forgetSaved } = createPageState(app as never)
  const page = {} as Page
  const edit = whole(formatEdit({ content: 'old', draft: 'mine, and more' }))
  await handlers['kelvo:changePageState'](page, EDIT, edit)
  await forgetSaved(page, '/business/plan.md', 'mine')
  expect([await handlers['kelvo:readPageState'](page, EDIT), heard]).toEqual([edit.insert, []])
  await forgetSaved(page, '/business/plan.md', 'mine, and more')
  expect(await handlers['kelvo:readPageState'](page, EDIT)).toBeNull()
  // The page that saved removes its edit too.
  await handlers['kelvo:changePageState'](page, EDIT, null)
  expect(heard.splice(0)).toEqual([[{ key: EDIT, text: 'mine, and more' }, page]])
  await handlers['kelvo:changePageState'](page, EDIT, edit)
  await handlers['kelvo:changePageState'](page, EDIT, null)
  expect(heard).toEqual([[{ key: EDIT, text: null }, page]])
})

/** Starts the app, and opens windows that show `/business/plan.md`. */
function startOn(folder: string) {
  const app = { startup: { USER_DATA: folder }, sendToAllWindows: () => {} }
  const { handlers } = createPageState(app as never)
  return () => {
    const page = {} as Page
    return {
      read: async () => parseEdit((await handlers['kelvo:readPageState'](page, EDIT)) ?? '')?.draft,
      async write(draft: string | null) {
        const change = draft === null ? null : whole(formatEdit({ content: 'old', draft }))
        expect(await handlers['kelvo:changePageState'](page, EDIT, change)).toEqual({ ok: true })
      },
    }
  }
}

test.each([true, false])(
  'different words of two windows for one file all come back, one by one (in windows: %s)',
  async (hasTwoWindows) => {
    const folder = temporaryFolder()
    const openWindow = startOn(folder)
    for (const words of ['mine', 'theirs']) await openWindow().write(words)

    const openNext = startOn(folder)
    const window = openNext()
    const found = [await window.read()]
    if (!hasTwoWindows) await window.write(null)
    found.push(await (hasTwoWindows ? openNext() : window).read())
    expect(found.sort()).toEqual(['mine', 'theirs'])
  },
)

test('words that another window has taken up and changed come back only as it left them', async () => {
  const folder = temporaryFolder()
  const openWindow = startOn(folder)
  const [one, other] = [openWindow(), openWindow()]
  await other.write('dropped')
  await other.write(null)
  await one.write('mine')
  await other.write(`${await other.read()}, and more`)
  const window = startOn(folder)()
  expect(await window.read()).toBe('mine, and more')
  await window.write(null)
  expect(await window.read()).toBeUndefined()
})

test('what is typed just after a removal outlives that the app ends at once', async () => {
  const folder = temporaryFolder()
  const texts = open(folder)
  await texts.change(EDIT, whole('dropped'))
  const removing = texts.change(EDIT, null)
  // The removal is under way.
  for (let turn = 0; turn < 20; turn += 1) await null
  const typing = texts.change(EDIT, whole('typed'))
  await null
  texts.stop()
  await Promise.all([removing, typing])
  expect(await open(folder).read(EDIT)).toBe('typed')
})

test('an unsaved edit follows its file, unless an editor was faster', async () => {
  const texts = open(temporaryFolder())
  const edits = createUnsavedEdits(texts)
  await texts.change(EDIT, whole('my words'))
  await edits.followMove({ from: '/bus', to: '/elsewhere' })
  expect(await edits.pathsIn('/business')).toEqual(['/business/plan.md'])

  await edits.followMove({ from: '/business', to: '/old/business' })
  expect(await edits.pathsIn('/')).toEqual(['/old/business/plan.md'])
  expect(await texts.read('orrelin-os.unsaved-edit.v1:/old/business/plan.md')).toBe('my words')

  await texts.change(EDIT, whole('newer'))
  await edits.followMove({ from: '/old/business', to: '/business' })
  expect(await texts.read(EDIT)).toBe('newer')
})

test('a difference from a text that another window replaced is refused', async () => {
  const texts = open(temporaryFolder())
  await texts.change(EDIT, whole('mine', 'mine'))
  await texts.change(EDIT, whole('theirs', 'theirs'))
  const late = { id: 'late', after: 'mine', from: 4, to: 4, insert: '!' }
  expect(await texts.change(EDIT, late)).toMatchObject({ error: { kind: 'unknown-base' } })
  expect(await texts.read(EDIT)).toBe('theirs')
})

test('a text that windows share changes only from what it is, and is found by the next app', async () => {
  const folder = temporaryFolder()
  const texts = open(folder)
  expect(await texts.replace(LAYOUT, null, 'one')).toBe('one')
  expect(await texts.replace(LAYOUT, null, 'other')).toBe('one')
  expect(await texts.replace(LAYOUT, 'one', 'both')).toBe('both')
  await expect(texts.replace(LAYOUT, 'both', 'x'.repeat(21))).rejects.toThrow('too long')
  texts.stop()
  expect((await open(folder).list()).texts).toEqual([[LAYOUT, 'both']])
  await texts.replace(LAYOUT, 'both', null)
  expect((await open(folder).list()).texts).toEqual([])
})

test('what is too long or too much is refused, and what was kept stays', async () => {
  const texts = open(temporaryFolder())
  const refused = { ok: false, error: { kind: 'refused' } }
  await texts.change('a:1', whole('x'.repeat(20)))
  expect(await texts.change('a:1', whole('x'.repeat(21)))).toMatchObject(refused)
  expect(await texts.change('a:2', whole('x'.repeat(11)))).toMatchObject(refused)
  expect(await texts.change('a:2', whole('x'.repeat(10)))).toEqual({ ok: true })
  expect(await texts.change('a:3', whole(''))).toMatchObject(refused)
  expect(await texts.read('a:1')).toHaveLength(20)
})

test('a text that could not be written says so, and is written with the next change', async () => {
  const folder = temporaryFolder()
  const texts = open(folder)
  await texts.list()
  rmSync(folder, { recursive: true })
  writeFileSync(folder, 'in the way')
  expect(await texts.change(EDIT, whole('words'))).toMatchObject({
    ok: false,
    error: { kind: 'not-written' },
  })
  rmSync(folder)
  const same = { id: 'two', after: 'one', from: 5, to: 5, insert: '' }
  expect(await texts.change(EDIT, same)).toEqual({ ok: true })
  expect(await open(folder).read(EDIT)).toBe('words')
})

test('a quit leaves the newest text on disk, also the one that comes after it', async () => {
  const folder = temporaryFolder()
  const texts = open(folder)
  await texts.list()
  const onDisk = () => readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))

  const writes = [texts.change(EDIT, whole('old', 'a')), texts.change(EDIT, whole('new', 'b'))]
  await Promise.resolve()
  texts.stop()
  const last = texts.change(EDIT, whole('last', 'c'))
  await Promise.all([...writes, last])
  expect(onDisk()).toEqual([`${JSON.stringify(EDIT)}\nlast`])
})

test('a damaged text is set aside and named, and what only looks like one is kept', async () => {
  const folder = temporaryFolder()
  const typed = 'orrelin.chat.draft.v1.core.team'
  const files = createKeptFiles(folder, () => {})
  await files.write(LAYOUT, '{"tabs":[1,2]}')
  await files.write(EDIT, '{"draft":"words"}')
  for (const name of readdirSync(folder)) {
    truncateSync(join(folder, name), statSync(join(folder, name)).size - 3)
  }
  await files.write(typed, '{ is a brace')
  writeFileSync(join(folder, 'f'.repeat(64)), Buffer.alloc(9))

  const damaged: DamagedRecord[] = []
  const next = open(folder, (record) => damaged.push(record))
  expect(await next.list()).toEqual({ texts: [[typed, '{ is a brace']], items: [EDIT] })
  expect(await next.read(EDIT)).toBeNull()
  await files.write(EDIT, '{}')
  expect(damaged.map(({ key }) => key).sort()).toEqual([LAYOUT, null, EDIT].sort())
  const aside = damaged.find(({ key }) => key === EDIT)!.file
  expect(readFileSync(aside, 'utf8')).toContain('{"draft":"wor')
  expect((await open(folder).list()).items).toEqual([EDIT])
})

test('tells why texts are in memory alone, until all are on disk', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let isFull = true
  const write = async () => {
    if (isFull) throw Object.assign(new Error(), { code: 'ENOSPC' })
  }
  const files = { list: async () => [], read: async () => null, write, writeNow: () => {} }
  const told: (string | null)[] = []
  const texts = createKeptTexts(files, LIMITS, (problem) => told.push(problem))
  await texts.replace('chat', null, 'hello')
  await texts.replace(LAYOUT, null, 'tabs')
  await vi.advanceTimersByTimeAsync(6000)
  expect(new Set(told)).toEqual(new Set(['the disk is full']))
  isFull = false
  await vi.advanceTimersByTimeAsync(6000)
  expect(told.at(-1)).toBeNull()
})
