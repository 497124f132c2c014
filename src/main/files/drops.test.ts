/*
 * Drops real files and folders between temporary folders and checks where everything ends up. Most
 * tests go through the handlers of a test desk, which records messages and questions and answers
 * them with desk.answer: 0 is Replace, 1 is Skip. Two call dropPaths directly, to give it roots
 * and rules of their own. Some watch the folders while a drop is under way, so their loops must
 * yield to let it go on.
 */
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { dropPaths } from './file-drop-ops.ts'
import { isOrContains, isSamePlace } from './same-place.ts'
import { COPIES, createTestDesk, PAGE } from './test-desk.ts'

const textOf = (...path: string[]) => readFileSync(join(...path), 'utf8')

test('inside files are moved, dropped outside files are copied, others stay out', async () => {
  const { core, outside, handlers, dropped, pushed } = createTestDesk({
    'a.md': 'a',
    'to/x': '',
  })
  writeFiles(outside, { 'photo.png': 'photo', 'private.key': 'key' })
  const to = join(core, 'to')
  const photo = join(outside, 'photo.png')
  // Only the photo counts as dropped by the operator. The key file is merely named in the call,
  // which is not enough to let it in.
  dropped.add(photo)
  // One source for each outcome, in the order of the results. A source that fails does not keep
  // the later ones from being handled.
  const sources = [join(core, 'a.md'), join(core, 'none'), photo, join(outside, 'private.key')]

  const answer = await handlers['kelvo:dropPaths'](PAGE, sources, to)

  expect(answer).toEqual({
    ok: true,
    results: [
      { src: sources[0], from: sources[0], target: join(to, 'a.md'), status: 'moved' },
      { src: sources[1], status: 'error', reason: 'source-missing' },
      { src: sources[2], target: join(to, 'photo.png'), status: 'copied' },
      { src: sources[3], status: 'error', reason: 'Path is outside approved roots' },
    ],
  })
  expect(readdirSync(to).sort()).toEqual(['a.md', 'photo.png', 'x'])
  expect([existsSync(sources[0]!), existsSync(photo)]).toEqual([false, true])
  // The move is told before the change of files. The source came from the Core and went to its
  // folder "to", so the folder to look at again is the one that holds both: the Core.
  expect(pushed).toMatchObject([
    { channel: 'kelvo:itemMoved', payload: { from: sources[0], to: join(to, 'a.md') } },
    { payload: { root: to, path: to, folder: core, eventType: 'rename' } },
  ])
})

test('at no moment is a file on its way in neither folder', async () => {
  const names = Array.from({ length: 40 }, (_, index) => `order-${index}`)
  const { core, handlers, desk } = createTestDesk({
    ...Object.fromEntries(names.map((name) => [`from/${name}`, 'new'])),
    // Half of them replace something.
    ...Object.fromEntries(names.slice(20).map((name) => [`to/${name}`, 'old'])),
    'to/x': '',
  })
  // Replace, for order-20 to order-39, which exist in both folders.
  desk.answer = 0
  const sources = names.map((name) => join(core, 'from', name))
  let isMoving = true
  const moved = Promise.resolve(handlers['kelvo:dropPaths'](PAGE, sources, join(core, 'to')))
  // The flag is cleared after a failure too, so the loop below ends and awaiting this promise
  // shows the error.
  const ended = moved.finally(() => {
    isMoving = false
  })
  while (isMoving) {
    // Reads "from" before "to", the way the files go. In the other order a file that moved between
    // the two reads would seem to be missing.
    const found = ['from', 'to'].flatMap((folder) => readdirSync(join(core, folder)))
    expect(names.filter((name) => !found.includes(name))).toEqual([])
    // Without this wait the loop would hold the event loop, and the drop could never finish.
    await setImmediate()
  }
  expect(await ended).toMatchObject({ ok: true })
  expect(names.map((name) => textOf(core, 'to', name))).toEqual(names.map(() => 'new'))
})

test('an existing name is replaced whole, and only when the operator says so', async () => {
  const { core, trash, handlers, desk, asked } = createTestDesk({
    'new/docs/b': 'new',
    'to/docs/a': 'old',
  })
  // A single path may be given in place of a list.
  const drop = () => handlers['kelvo:dropPaths'](PAGE, join(core, 'new/docs'), join(core, 'to'))
  desk.answer = 1
  expect(await drop()).toMatchObject({ results: [{ status: 'skipped', reason: 'exists' }] })
  desk.answer = 0
  // A keptAs of null says that the replaced item went to the trash.
  expect(await drop()).toMatchObject({ results: [{ status: 'moved', keptAs: null }] })
  expect(readdirSync(join(core, 'to'))).toEqual(['docs'])
  // The old "a" is gone from here: folders are not merged.
  expect(readdirSync(join(core, 'to/docs'))).toEqual(['b'])
  expect(asked[0]).toMatchObject({ message: '"docs" already exists here.', defaultIndex: 1 })
  // The replaced folder carries a random ending in its name, so the name is read from the trash.
  const [former = ''] = readdirSync(trash)
  expect(textOf(trash, former, 'a')).toBe('old')
})

test('what is replaced stays beside it where there is no trash', async () => {
  const { core, handlers, desk } = createTestDesk({ 'new/a': 'new', 'to/a': 'old' })
  Object.assign(desk, { answer: 0, hasTrash: false })
  const answer = await handlers['kelvo:dropPaths'](PAGE, join(core, 'new/a'), join(core, 'to'))
  // keptAs is a bare name in the destination folder, not a path.
  expect(textOf(core, 'to', answer.results[0]!.keptAs!)).toBe('old')
})

/** Most Linux systems keep a drive of its own there. */
const OTHER_DRIVE = '/dev/shm'

// Renaming across file systems fails with EXDEV, so this takes the way that copies first and
// removes the source afterwards. Files change during the copy, and no text that was written
// successfully may be lost, whichever folder it ends up in.
test.skipIf(!existsSync(OTHER_DRIVE))(
  'a move to another drive takes what is written meanwhile, or stays out',
  async () => {
    const names = Array.from({ length: 300 }, (_, index) => `site/page-${index}`)
    const here = temporaryFolder(Object.fromEntries(names.map((name) => [name, 'old'])))
    const there = mkdtempSync(join(OTHER_DRIVE, 'orrelin-test-'))
    onTestFinished(() => rmSync(there, { recursive: true, force: true }))
    const root = { key: '', label: '', enabled: true, kind: 'user' } as const
    const move = () =>
      dropPaths([join(here, 'site')], there, {
        roots: [here, there].map((path) => ({ ...root, path })),
        copies: COPIES,
        // Both folders are roots, so the source counts as inside and this is not asked.
        mayEnter: () => false,
        confirmOverwrite: async () => true,
        moveToTrash: async () => {},
        unsavedIn: async () => [],
        onMoved: async () => {},
      })
    const written = new Map<string, string>()
    let isMoving = true
    const moved = move().finally(() => {
      isMoving = false
    })
    // Goes round the pages again and again, with a new text each time: count 300 writes "new 300"
    // to page-0, which had "new 0". The map keeps the last text that was written to each page.
    for (let count = 0; isMoving; count += 1) {
      const name = names[count % names.length]!
      try {
        // The flag r+ opens existing files only. The default would create a page again after it
        // was moved away.
        writeFileSync(join(here, name), `new ${count}`, { flag: 'r+' })
        written.set(name, `new ${count}`)
      } catch {
        // The file has been moved already.
      }
      await setImmediate()
    }
    await moved
    const found = ([name, text]: [string, string]) =>
      [here, there].some(
        (folder) => existsSync(join(folder, name)) && textOf(folder, name) === text,
      )
    // Either folder will do, but the text must be the last one written: an older copy does not
    // count.
    expect([...written].filter((one) => !found(one))).toEqual([])

    // The source must still be there, since pages written during the first move were kept. Now
    // that nobody writes, the second move takes it whole, replacing what the first one left at the
    // target.
    expect(await move()).toMatchObject([{ status: 'moved' }])
    expect(existsSync(join(here, 'site'))).toBe(false)
  },
)

test('a link is moved itself, and leads to the same place from there', async () => {
  const { core, outside, handlers, dropped } = createTestDesk({ 'real/a': 'a', 'docs/x': '' })
  const drop = async (source: string, to: string) =>
    (await handlers['kelvo:dropPaths'](PAGE, [source], to)).results[0]?.status
  const texts = { linked: 'real', nowhere: 'gone', absolute: join(core, 'real') }
  // The relative link gets a new text, since "real" seen from docs is "../real". A broken link and
  // an absolute one keep theirs.
  const moved = { linked: '../real', nowhere: 'gone', absolute: join(core, 'real') }
  const linkTexts = (folder: string) =>
    Object.fromEntries(Object.keys(texts).map((name) => [name, readlinkSync(join(folder, name))]))
  for (const [name, text] of Object.entries(texts)) {
    symlinkSync(text, join(core, name))
    expect(await drop(join(core, name), join(core, 'docs'))).toBe('moved')
  }
  expect(linkTexts(join(core, 'docs'))).toEqual(moved)
  for (const name of Object.keys(texts)) await drop(join(core, 'docs', name), core)
  // The way back undoes the change: "../real" is "real" again.
  expect(linkTexts(core)).toEqual(texts)
  // The folder that the links lead to has not been touched by moving them.
  expect([readdirSync(join(core, 'docs')), textOf(core, 'real/a')]).toEqual([['x'], 'a'])
  // Here the link goes into the very folder that it leads to. The relative path would be empty, so
  // its text becomes ".".
  expect(await drop(join(core, 'linked'), join(core, 'real'))).toBe('moved')
  expect(textOf(core, 'real/linked/a')).toBe('a')
  expect(await drop(join(core, 'real/linked'), core)).toBe('moved')

  // What a link from outside leads to is copied, though it lies inside.
  symlinkSync(join(core, 'real'), join(outside, 'shortcut'))
  // Leave to enter is asked for the path of the link, not for the place it leads to.
  dropped.add(join(outside, 'shortcut'))
  expect(await drop(join(outside, 'shortcut'), join(core, 'docs'))).toBe('copied')
  // The copy is named "real" after the folder, not "shortcut" after the link, and the original
  // stays.
  expect([textOf(core, 'docs/real/a'), textOf(core, 'real/a')]).toEqual(['a', 'a'])
})

test('the link by which the Core is known stays where it is', async () => {
  const { core, outside, workspaces } = createTestDesk({}, { isCoreLinked: true })
  // With the parent as a root too, the link itself lies inside the roots, and the drop gets as far
  // as the check for connected folders.
  const around = { key: '', label: '', enabled: true, kind: 'user', path: dirname(core) } as const
  const results = await dropPaths([core], outside, {
    roots: [...workspaces.allowedRoots(), around],
    copies: COPIES,
    mayEnter: () => false,
    confirmOverwrite: async () => true,
    moveToTrash: async () => {},
    unsavedIn: async () => [],
    onMoved: async () => {},
  })
  // Moving the link would leave the Core's path leading nowhere.
  expect(results).toMatchObject([{ status: 'error' }])
  expect(lstatSync(core).isSymbolicLink()).toBe(true)
})

test('a file of a Core behind a link has moved under both of its names', async () => {
  const desk = createTestDesk({ 'a.md': '', 'to/x': '' }, { isCoreLinked: true })
  // The Core now has two paths: this one, and desk.core, which goes through the link.
  const real = realpathSync(desk.core)
  await desk.handlers['kelvo:dropPaths'](PAGE, [join(real, 'a.md')], join(real, 'to'))
  const to = join(real, 'to/a.md')
  // An open tab may know the file by either path, so each is told as moved, the given one first.
  // Both name the same target.
  expect(desk.pushed.slice(0, 2)).toMatchObject([
    { channel: 'kelvo:itemMoved', payload: { from: join(real, 'a.md'), to } },
    { channel: 'kelvo:itemMoved', payload: { from: join(desk.core, 'a.md'), to } },
  ])
})

test('a copy is like its source', async () => {
  const { core, outside, handlers, dropped } = createTestDesk()
  // 3.5 million bytes, so a long file is compared along with a short and an empty one.
  const film = 'frame'.repeat(700_000)
  writeFiles(outside, { 'shop/run.sh': 'run', 'shop/films/long.mp4': film, 'shop/none': '' })
  const shop = join(outside, 'shop')
  // Set afterwards, since the umask would take bits from a mode given on creation.
  chmodSync(join(shop, 'run.sh'), 0o777)
  chmodSync(join(shop, 'films'), 0o700)
  // The times are in seconds, soon after the start of 1970, so a copy stamped with the present
  // time would be noticed.
  for (const name of ['run.sh', 'none', 'films/long.mp4']) utimesSync(join(shop, name), 1000, 2000)
  symlinkSync('films', join(shop, 'latest'))
  dropped.add(shop)
  await handlers['kelvo:dropPaths'](PAGE, shop, core)
  const look = (folder: string) =>
    ['run.sh', 'films', 'films/long.mp4', 'none', 'latest'].map((name) => {
      const { mode, size, mtimeMs } = lstatSync(join(folder, name))
      // Of the folder only the mode is compared. For the link the time is left out: the expression
      // gives true on both sides.
      return [name, mode, name === 'films' || [size, name === 'latest' || mtimeMs]]
    })
  expect(look(join(core, 'shop'))).toEqual(look(shop))
  // Reads the film through the copied link, which must lead to the copied folder. Comparing to
  // true keeps millions of characters out of a failure message.
  expect(textOf(core, 'shop/latest/long.mp4') === film).toBe(true)
})

test('a copy that is stopped leaves nothing behind, and begins no other', async () => {
  const { core, outside, handlers, dropped } = createTestDesk({ 'to/x': '' })
  // 50 folders with 60 pages each, enough work to be stopped halfway.
  const pages = Array.from({ length: 3000 }, (_, index) => [`site/${index % 50}/${index}`, 'page'])
  writeFiles(outside, { ...Object.fromEntries(pages), other: '' })
  const sources = ['site', 'other'].map((name) => join(outside, name))
  for (const source of sources) dropped.add(source)
  const answer = handlers['kelvo:dropPaths'](PAGE, sources, join(core, 'to'))
  // At first "to" holds only "x". A second name is the temporary folder that is copied into, so
  // the copy has begun. A stop before that could come when there is nothing to stop.
  while (readdirSync(join(core, 'to')).length === 1) await setImmediate()
  handlers['kelvo:stopDrop'](PAGE)
  // "other" was never begun, yet it gets the same answer: a stop holds for all sources that
  // follow.
  expect(await answer).toEqual({
    ok: true,
    results: sources.map((src) => ({ src, status: 'skipped', reason: 'stopped' })),
  })
  expect(readdirSync(join(core, 'to'))).toEqual(['x'])
  expect(readdirSync(join(outside, 'site'))).toHaveLength(50)
})

test('names as long as they can be are moved and saved too', async () => {
  // Common file systems allow 255 bytes for a name. A temporary name made by adding to this one
  // would be too long.
  const name = 'x'.repeat(255)
  const { core, handlers } = createTestDesk({ [name]: 'old', 'to/x': '' })
  await handlers['kelvo:saveFile'](PAGE, join(core, name), 'new')
  await handlers['kelvo:dropPaths'](PAGE, join(core, name), join(core, 'to'))
  expect(textOf(core, 'to', name)).toBe('new')
})

test('drops that would lose something are refused', async () => {
  const { core, outside, workspaces, handlers, pushed, unsaved, desk, asked } = createTestDesk({
    'folder/sub/a': 'a',
    'folder/shop/x': '',
    'shop/y': '',
    b: 'b',
    'photos/notes': 'kept',
    'photos/photos/a': '',
    'photos/trip/photos/a': '',
    'drafts/plan': '',
    'old/drafts/plan': '',
    'clients/acme/x': '',
    'old/clients/x': '',
  })
  // Any question would be answered with Replace, so the refusals below do not come from the
  // operator.
  desk.answer = 0
  // Makes two folders inside the Core connected folders of their own.
  for (const root of ['shop', 'clients/acme']) workspaces.addWorkspace({ root: join(core, root) })
  const drop = async (source: string, to: string) => handlers['kelvo:dropPaths'](PAGE, [source], to)
  const reason = (text: string) => ({ results: [{ reason: text }] })
  expect(await drop(join(core, 'b'), core)).toMatchObject(reason('same-location'))
  expect(await drop(join(core, 'folder'), join(core, 'folder/sub'))).toMatchObject(
    reason('into-itself'),
  )
  // The target would be the Core's own "shop", which is connected.
  expect(await drop(join(core, 'folder/shop'), core)).toMatchObject(
    reason("A connected folder can't be replaced"),
  )
  for (const inner of ['photos/photos', 'photos/trip/photos']) {
    // photos/photos would replace "photos", the folder that it lies in. Setting that aside would
    // take the source along with it.
    expect(await drop(join(core, inner), core)).toMatchObject(reason('inside-replaced'))
  }
  const held = 'It holds the connected folder "acme" and can\'t be'
  // "clients" is not connected itself, but moving it would carry "acme" away.
  expect(await drop(join(core, 'clients'), join(core, 'folder'))).toMatchObject(
    reason(`${held} moved`),
  )
  expect(await drop(join(core, 'old/clients'), core)).toMatchObject(reason(`${held} replaced`))
  // Unsaved edits of a file that is gone stand in nobody's way: only "plan" is named.
  for (const name of ['gone', 'plan']) unsaved.add(join(core, 'drafts', name))
  // The target "drafts" holds the unsaved file, though the source comes from "old/drafts".
  expect(await drop(join(core, 'old/drafts'), core)).toMatchObject(
    reason('it would replace unsaved changes to "plan". Save or discard them first.'),
  )
  // A bad destination fails the whole drop, so there is an error and no result for any source.
  expect(await drop(join(core, 'b'), outside)).toEqual({
    ok: false,
    error: 'Path is outside approved roots',
    results: [],
  })
  expect(await drop(join(core, 'folder'), join(core, 'b'))).toMatchObject({
    error: 'Drop destination is not a folder',
  })
  expect([textOf(core, 'folder/sub/a'), textOf(core, 'photos/notes')]).toEqual(['a', 'kept'])
  // All of these are refused before a question is asked or a change is told.
  expect([...pushed, ...asked]).toEqual([])
})

test('a folder is known by another spelling of its path too', () => {
  const { core, outside } = createTestDesk({ 'photos/trip/a': '' })
  // Links stand in for a file system that ignores case, and for a second mount.
  symlinkSync(core, join(outside, 'CORE'))
  // As text this path does not begin with the Core's, so comparing strings would not find the two
  // related.
  const spelled = join(outside, 'CORE/photos/trip')
  expect(isOrContains(join(core, 'photos'), spelled)).toBe(true)
  // The containing folder comes first. A folder does not contain its own parent.
  expect(isOrContains(join(core, 'photos/trip'), join(outside, 'CORE/photos'))).toBe(false)
  expect(isSamePlace(join(core, 'photos/trip'), spelled)).toBe(true)
})
