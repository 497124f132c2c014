// @vitest-environment happy-dom
import { act, useLayoutEffect } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pathIsGone } from '../../shared/failure.ts'
import { UNSAVED_EDIT_PREFIX } from '../../shared/page-state/types.ts'
import { formatEdit } from '../../shared/page-state/unsaved-edit.ts'
import { pageState } from '../page-state.ts'
import { useFileSession } from './use-file-session.ts'
import { usePicture } from './use-picture.ts'

const disk = new Map<string, string>()
const listeners = new Set<(change: { path: string }) => void>()
const writes: string[] = []
let diskIsFree = Promise.resolve()
/** What reads wait for that begin from here on. */
let answer = Promise.resolve()
const reads: string[] = []

function read(path: string) {
  const content = disk.get(path)
  if (content === undefined) throw pathIsGone()
  return { path, content, dataUrl: content }
}

vi.mock('../bridge.ts', () => ({
  kelvoOS: {
    async readFile(path: string) {
      reads.push(path)
      await answer
      return read(path)
    },
    readImageFile: async (path: string) => read(path),
    async saveFile(path: string, content: string) {
      await diskIsFree
      read(path)
      writes.push(content)
      disk.set(path, content)
      return {}
    },
    onWorkspaceFilesChanged(listener: (change: { path: string }) => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  },
}))

let root: Root
let session: ReturnType<typeof useFileSession>
let picture: ReturnType<typeof usePicture>

let onShown = () => {}

function Text({ path }: { path: string }) {
  session = useFileSession(path, undefined, false)
  useLayoutEffect(() => onShown())
  return null
}

function Picture() {
  picture = usePicture('/w/a', undefined)
  return null
}

/** Another program writes the file, or deletes it. */
async function change(content: string | null): Promise<void> {
  if (content === null) disk.delete('/w/a')
  else disk.set('/w/a', content)
  await act(async () => {
    for (const listener of listeners) listener({ path: '/w/a' })
    await vi.advanceTimersByTimeAsync(1000)
  })
}

/** Saves write nothing until the answered function is called. */
function holdDisk(): () => void {
  let goOn = () => {}
  diskIsFree = new Promise((resolve) => {
    goOn = resolve
  })
  return goOn
}

const open = (path: string) => act(async () => root.render(<Text path={path} />))
const type = (text: string) => act(async () => session.edit(text))
const save = () => act(async () => void (await session.save()))
/** Doesn't wait for the save, which may itself have to wait for another one. */
const askToSave = () => act(async () => void session.save())

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  disk.clear()
  writes.length = 0
  disk.set('/w/a', 'one')
  root = createRoot(document.createElement('div'))
})
afterEach(() => {
  act(() => root.unmount())
  for (const key of pageState.keys()) pageState.remove(key)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['one', 0],
  ['mine', 1],
])('an edit of a former run is kept on unless the file holds it: "%s"', async (draft, kept) => {
  pageState.write(`${UNSAVED_EDIT_PREFIX}/w/a`, formatEdit({ content: 'zero', draft }))
  await open('/w/a')
  expect([session.draft, pageState.keys().length]).toEqual([draft, kept])
})

test('a window that only shows an edit again leaves it to whoever types it', async () => {
  const kept = formatEdit({ content: 'one', draft: 'mine', saving: 'two' })
  pageState.write(`${UNSAVED_EDIT_PREFIX}/w/a`, kept)
  await open('/w/a')
  expect([session.draft, await pageState.load(`${UNSAVED_EDIT_PREFIX}/w/a`)]).toEqual([
    'mine',
    kept,
  ])
})

test('a file that is deleted says so, keeps what is typed, and is saved once it is back', async () => {
  await open('/w/a')
  await change(null)
  expect(session.error).toContain('no longer on disk')
  await type('mine')
  await change('one')
  expect(session).toMatchObject({ error: null, draft: 'mine', notice: null })
  await save()
  expect(disk.get('/w/a')).toBe('mine')
})

test('a file that another program replaces is never called deleted', async () => {
  await open('/w/a')
  disk.delete('/w/a')
  await act(async () => {
    for (const listener of listeners) listener({ path: '/w/a' })
    await vi.advanceTimersByTimeAsync(100)
  })
  expect(session.error).toBeNull()
  await change('two')
  expect(session).toMatchObject({ error: null, draft: 'two' })
})

test('a save that finds the file on its way writes what it was asked to at the new place', async () => {
  await open('/w/a')
  await type('asked')
  disk.delete('/w/a')
  disk.set('/w/b', 'one')
  await save()
  await type('asked, and more')
  await open('/w/b')
  expect(disk.get('/w/b')).toBe('asked')
  expect(session).toMatchObject({ draft: 'asked, and more', dirty: true })
})

test('a save during another one follows it, with the words of its moment', async () => {
  const goOn = holdDisk()
  await open('/w/a')
  await type('first')
  await askToSave()
  await type('first, second')
  await askToSave()
  await type('first, second, third')
  await act(async () => goOn())
  expect(disk.get('/w/a')).toBe('first, second')
  expect(session).toMatchObject({ draft: 'first, second, third', dirty: true })
})

test('a save asked for as another one ends waits for the one before it', async () => {
  const goOn = holdDisk()
  await open('/w/a')
  await type('first')
  await askToSave()
  await type('second')
  await askToSave()
  await type('third')
  // Outside of `act`, keys are pressed also between what is shown and its effects, as in the app.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  onShown = () => {
    if (session.busy) return
    onShown = () => {}
    queueMicrotask(() => void session.save())
  }
  goOn()
  await expect.poll(() => session.dirty).toBe(false)
  expect(writes).toEqual(['first', 'second', 'third'])
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
})

test('after a crash, what a save had written is nobody else’s', async () => {
  holdDisk()
  await open('/w/a')
  await type('mine')
  await askToSave()
  await type('mine, and more')
  disk.set('/w/a', 'mine')
  act(() => root.unmount())

  root = createRoot(document.createElement('div'))
  diskIsFree = Promise.resolve()
  await open('/w/a')
  expect(session).toMatchObject({ draft: 'mine, and more', notice: 'edits-restored' })
  await save()
  expect(disk.get('/w/a')).toBe('mine, and more')
})

test('a save asked for twice writes its words once', async () => {
  const goOn = holdDisk()
  await open('/w/a')
  await type('mine')
  await askToSave()
  await askToSave()
  await type('mine, and more')
  await act(async () => goOn())
  expect(writes).toEqual(['mine'])
})

test('nothing is saved before the file is there, nor while nothing is edited', async () => {
  let goOn = () => {}
  answer = new Promise((resolve) => {
    goOn = resolve
  })
  await open('/w/a')
  await save()
  await act(async () => goOn())
  await save()
  expect(session).toMatchObject({ draft: 'one', busy: false })
  expect(writes).toEqual([])
})

test('a read that hangs holds up neither a save nor what is read after it', async () => {
  await open('/w/a')
  await type('mine')
  reads.length = 0
  answer = new Promise(() => {})
  for (const theirs of ['two', 'three', 'one']) await change(theirs)
  expect(reads).toHaveLength(1)
  answer = Promise.resolve()
  await save()
  expect(disk.get('/w/a')).toBe('mine')
  await change('four')
  expect(session).toMatchObject({ draft: 'four', dirty: false })
})

test('words typed while a slow drive is read are not among the discarded ones', async () => {
  await open('/w/a')
  await type('mine')
  let goOn = () => {}
  answer = new Promise((resolve) => {
    goOn = resolve
  })
  await act(async () => session.takeFromDisk())
  await type('mine, and more')
  await act(async () => goOn())
  expect(session).toMatchObject({ draft: 'mine, and more', notice: 'edits-kept' })
  await act(async () => session.takeFromDisk())
  expect(session).toMatchObject({ draft: 'one', dirty: false })
})

test('a save for which there is no room says so, and keeps the words', async () => {
  await open('/w/a')
  await type('more')
  diskIsFree = Promise.reject(new Error('ENOSPC: no space left on device, write'))
  await save()
  expect(session).toMatchObject({ error: 'a finds no room: the disk is full', draft: 'more' })
  diskIsFree = Promise.resolve()
})

test.each([true, false])(
  'a failed save is over once its file is back (saved then: %s)',
  async (isSaved) => {
    await open('/w/a')
    await type('mine')
    await change(null)
    await save()
    await change('one')
    if (isSaved) await save()
    await type('mine, and more')
    disk.set('/w/b', disk.get('/w/a')!)
    await open('/w/b')
    expect(disk.get('/w/b')).toBe(isSaved ? 'mine' : 'one')
  },
)

test('a picture follows its file, and stays while that is damaged or gone', async () => {
  class Drawn {
    onload = () => {}
    onerror = () => {}
    set src(url: string) {
      queueMicrotask(url === 'damaged' ? this.onerror : this.onload)
    }
  }
  vi.stubGlobal('Image', Drawn)
  await act(async () => root.render(<Picture />))
  for (const [content, shown, error] of [
    ['two', 'two', null],
    ['damaged', 'two', expect.stringContaining('damaged')],
    [null, 'two', expect.stringContaining('no longer on disk')],
    ['three', 'three', null],
  ] as const) {
    await change(content)
    expect(picture).toMatchObject({ image: { dataUrl: shown }, error })
  }
})
