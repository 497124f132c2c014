import { linkSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createReadSave } from './read-save.ts'
import { createTestDesk, PAGE } from './test-desk.ts'

test('texts are read whole up to the limit; anything else says why not', async () => {
  const { core, outside, handlers } = createTestDesk({ 'a.md': 'Grüße\r\n' })
  writeFiles(outside, { 'x.md': '' })
  const largest = 900 * 1024
  writeFileSync(join(core, 'largest.txt'), Buffer.alloc(largest, 'a'))
  writeFileSync(join(core, 'larger.txt'), Buffer.alloc(largest + 1, 'a'))
  writeFileSync(join(core, 'utf16.txt'), Buffer.from('text', 'utf16le'))
  const read = (path: string) => handlers['kelvo:readFile'](PAGE, path)

  expect(await read(join(core, 'a.md'))).toMatchObject({
    rel: 'a.md',
    content: 'Grüße\r\n',
    isUtf8: true,
  })
  expect((await read(join(core, 'largest.txt'))).size).toBe(largest)
  for (const [path, message] of [
    [join(core, 'larger.txt'), 'File is too large to preview (900 KB)'],
    [join(core, 'utf16.txt'), 'Binary files cannot be previewed in Orrelin OS'],
    [join(core, 'none.md'), 'Path does not exist'],
    [core, 'Path is a directory'],
    [join(outside, 'x.md'), 'Path is outside approved roots'],
  ] as const) {
    await expect(read(path)).rejects.toThrow(message)
  }
})

test('images become data addresses by their extension', async () => {
  const { core, handlers } = createTestDesk({ 'photo.JPG': 'bytes', 'notes.tiff': '' })
  expect(await handlers['kelvo:readImageFile'](PAGE, join(core, 'photo.JPG'))).toMatchObject({
    mime: 'image/jpeg',
    dataUrl: 'data:image/jpeg;base64,Ynl0ZXM=',
  })
  await expect(handlers['kelvo:readImageFile'](PAGE, join(core, 'notes.tiff'))).rejects.toThrow(
    'Unsupported image type',
  )
})

test('a save replaces the text of an existing file and nothing else', async () => {
  const { core, handlers, log } = createTestDesk({
    'a.md': 'old',
    'agents/registry.json': '{}',
    'agents/ops/config.json': '{}',
    'agents/ops/onboarding.json': '{}',
  })
  const latin1 = Buffer.from('Stra\xdfe', 'latin1')
  writeFileSync(join(core, 'latin1.csv'), latin1)
  writeFileSync(join(core, 'run.sh'), '', { mode: 0o755 })
  const save = async (name: string, content = 'new') =>
    handlers['kelvo:saveFile'](PAGE, join(core, name), content)

  expect(await save('a.md', 'neü')).toMatchObject({ ok: true, size: 4 })
  expect(readFileSync(join(core, 'a.md'), 'utf8')).toBe('neü')
  await save('run.sh')
  expect(statSync(join(core, 'run.sh')).mode & 0o777).toBe(0o755)
  await save('agents/ops/onboarding.json')
  expect(log.map(({ event }) => event)).toEqual(['file.saved', 'file.saved', 'file.saved'])

  await expect(save('latin1.csv')).rejects.toThrow("isn't UTF-8")
  expect(readFileSync(join(core, 'latin1.csv'))).toEqual(latin1)
  await expect(save('new.md')).rejects.toThrow('Path does not exist')
  const forgotten = handlers['kelvo:saveFile'](PAGE, join(core, 'a.md'), undefined)
  await expect(forgotten).rejects.toThrow('Only text')
  await expect(save('agents/registry.json')).rejects.toThrow('Refusing to overwrite the agent')
  await expect(save('agents/ops/config.json')).rejects.toThrow('Refusing to overwrite generated')
})

test('a save goes into the file itself, but over nothing that came at the same moment', async () => {
  const folder = temporaryFolder({ 'a.md': 'old' })
  const path = join(folder, 'a.md')
  // The hard link stands for a container that has the file open, and must see the new text.
  linkSync(path, join(folder, 'elsewhere'))
  let meanwhile = () => {}
  let afterwards = () => {}
  const { saveWorkspaceFile } = createReadSave({
    startup: { CORE_ROOT: folder },
    workspaces: { assertAllowedPath: String, assertReadablePath: String },
    logAction() {},
    async keepDuring(_path, _save, write) {
      meanwhile()
      const result = write(true)
      afterwards()
      return result
    },
  })
  await saveWorkspaceFile(path, 'mine')
  expect(readFileSync(join(folder, 'elsewhere'), 'utf8')).toBe('mine')
  meanwhile = () => writeFileSync(path, 'theirs')
  await expect(saveWorkspaceFile(path, 'mine again')).rejects.toThrow('Another program')
  expect(readFileSync(path, 'utf8')).toBe('theirs')

  meanwhile = () => {}
  afterwards = () => renameSync(path, join(folder, 'moved.md'))
  expect(await saveWorkspaceFile(path, 'done')).toMatchObject({ ok: true, size: 4 })
})

test('a Core that is reached through a link is the same Core', async () => {
  const { core, handlers } = createTestDesk(
    { 'agents/registry.json': '{}', 'a.md': '' },
    { isCoreLinked: true },
  )
  const listed = await handlers['kelvo:browseWorkspace'](PAGE, core, 1)
  expect(listed.map(({ rel }) => rel)).toEqual(['', 'agents', 'a.md'])
  expect(await handlers['kelvo:readFile'](PAGE, join(core, 'a.md'))).toMatchObject({ rel: 'a.md' })
  await expect(
    (async () => handlers['kelvo:saveFile'](PAGE, join(core, 'agents/registry.json'), ''))(),
  ).rejects.toThrow('Refusing to overwrite the agent')
})

test('a file that moved is found where it may be now', async () => {
  const { core, handlers } = createTestDesk({
    'orrelin-mind/archive/reports/q1.md': 'moved',
    'orrelin-mind/runtime/outreach/leads.csv': 'leads',
    '.claude/skills/glaze.md': 'hidden',
  })
  const read = async (rel: string) =>
    (await handlers['kelvo:readConstellationFile'](PAGE, rel)).content
  expect(await read('./reports/q1.md')).toBe('moved')
  expect(await read('data/outreach/leads.csv')).toBe('leads')
  expect(await read('./.claude/skills/glaze.md')).toBe('hidden')
  writeFiles(core, { 'reports/q1.md': 'in place' })
  expect(await read('reports/q1.md')).toBe('in place')
  await expect(read('reports/q2.md')).rejects.toThrow('Not found in workspace: reports/q2.md')
})

test('a path without end is refused before anything is looked for', async () => {
  const { handlers, workspaces } = createTestDesk()
  const endless = 'x/'.repeat(300_000)
  for (const path of [endless, `/${endless}`]) {
    const asked = {
      browse: handlers['kelvo:browseWorkspace'](PAGE, path, 1),
      references: handlers['kelvo:searchReferences'](PAGE, path),
      open: handlers['kelvo:openPath'](PAGE, path),
      reveal: handlers['kelvo:revealPath'](PAGE, path),
      cursor: handlers['kelvo:openInCursor'](PAGE, path),
      read: handlers['kelvo:readFile'](PAGE, path),
      image: handlers['kelvo:readImageFile'](PAGE, path),
      graph: handlers['kelvo:readConstellationImage'](PAGE, path),
      save: handlers['kelvo:saveFile'](PAGE, path, ''),
    }
    for (const [name, answer] of Object.entries(asked)) {
      await expect(answer, name).rejects.toThrow(/^(Path is outside|Not found)/)
    }
    expect(await handlers['kelvo:resolveTerminalLink'](PAGE, path, path)).toMatchObject({
      ok: false,
    })
    expect(await handlers['kelvo:resolveTerminalLink'](PAGE, 'x', path)).toMatchObject({
      ok: false,
    })
    expect(await handlers['kelvo:dropPaths'](PAGE, path, path)).toMatchObject({ ok: false })
    expect(() => workspaces.addWorkspace({ root: path })).toThrow('does not exist')
    expect(() => workspaces.terminalCwdForTarget(path)).toThrow('Path is outside')
  }
})
