/*
 * Checks how files, web addresses and terminal links are opened. Most tests build a test desk of
 * their own, call its handlers by channel name and then look at what it recorded as opened, asked
 * or logged, so they can also show that nothing happened. The two tables call the functions
 * directly and need no desk.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { opensToExecutable } from './desktop-openers.ts'
import { cleanTerminalLinkText, stripTerminalLineSuffix } from './terminal-links.ts'
import { createTestDesk, PAGE } from './test-desk.ts'

test.each([
  ['deploy.command', 0o644, true],
  ['notes.WEBLOC', 0o644, true],
  ['game.jar', 0o644, true],
  ['tool', 0o755, true],
  ['tool', 0o644, false],
  ['run.sh', 0o755, false],
  ['report.pdf', 0o644, false],
])('opening %s with mode %o runs code: %s', (name, mode, expected) => {
  // The platform is passed in, so the rows hold on whatever system runs them. The execute bits
  // count only for a name without an extension: "tool" with 0o755 runs code, "run.sh" with 0o755
  // does not.
  expect(opensToExecutable(name, { mode, isFile: () => true }, 'linux')).toBe(expected)
})

test('a file that can run code opens only after the operator agrees', async () => {
  const { core, handlers, asked, opened, log, desk } = createTestDesk({ 'a.command': '' })
  const path = join(core, 'a.command')
  const open = () => handlers['kelvo:openPath'](PAGE, path)
  // Without an answer set, the question counts as declined, which is a result and not an error.
  expect(await open()).toEqual({ ok: false, path, cancelled: true })
  expect({ opened, log }).toEqual({ opened: [], log: [] })
  desk.answer = 1
  expect(await open()).toEqual({ ok: true, path })
  expect(opened).toEqual([path])
  expect(asked[0]).toMatchObject({ message: '"a.command" can run code when opened.' })
})

test('a name that turns the direction of writing is shown as what it is', async () => {
  // U+202E makes the text after it run from right to left, so this name could appear as
  // "invoicednammoc.pdf".
  const name = 'invoice\u202efdp.command'
  const shown = 'invoice<U+202E>fdp.command'
  const { core, handlers, asked } = createTestDesk({ [name]: '' })
  const path = join(core, name)
  // The path keeps the raw character, because later calls find the file by it. Only name and rel
  // are made for showing.
  const [, listed] = await handlers['kelvo:browseWorkspace'](PAGE, core, 1)
  expect(listed).toMatchObject({ path, name: shown, rel: shown })
  expect(await handlers['kelvo:readFile'](PAGE, path)).toMatchObject({ path, name: shown })
  await handlers['kelvo:openPath'](PAGE, path)
  expect(asked).toMatchObject([{ message: `"${shown}" can run code when opened.` }])
})

test('only web addresses reach the browser', async () => {
  const { handlers, opened } = createTestDesk()
  const open = async (url: string) => handlers['kelvo:openExternalUrl'](PAGE, url)
  // The answer is the parsed address: the spaces are gone and a final slash is added.
  expect(await open(' https://example.com ')).toEqual({ ok: true, url: 'https://example.com/' })
  for (const url of ['mailto:a@example.com', 'file:///etc/passwd', 'javascript:alert(1)']) {
    await expect(open(url)).rejects.toThrow('Only http(s) URLs can be opened externally')
  }
  expect(opened).toEqual(['https://example.com/'])
})

test.each([
  ['(docs/guide.md:12:5),', { path: 'docs/guide.md', line: 12, column: 5 }],
  ['\u001b[31m`a.ts:0`\u001b[0m', { path: 'a.ts', line: null, column: null }],
  ['a:1:2:3', { path: 'a:1', line: 2, column: 3 }],
  ['<https://example.com:80>.', { path: 'https://example.com:80', line: null, column: null }],
])('the link text %j', (text, expected) => {
  expect(stripTerminalLineSuffix(cleanTerminalLinkText(text))).toEqual(expected)
})

test('a terminal link finds files of the approved roots only', async () => {
  const { core, handlers } = createTestDesk({ 'docs/guide.md': '', 'docs/sub/other.md': '' })
  const resolve = (text: string, cwd = '') => handlers['kelvo:resolveTerminalLink'](PAGE, text, cwd)
  expect(await resolve('docs/guide.md:3')).toMatchObject({
    kind: 'file',
    path: join(core, 'docs/guide.md'),
    line: 3,
  })
  expect(await resolve('other.md', join(core, 'docs/sub'))).toMatchObject({ name: 'other.md' })
  // Programs print these for files of the folder that they run in.
  expect(await resolve('./docs/guide.md', join(core, 'docs/sub'))).toMatchObject({ kind: 'none' })
  expect(await resolve('../guide.md', join(core, 'docs/sub'))).toMatchObject({ name: 'guide.md' })
  // Without the leading dot the same text is found, though docs/sub has no such file: the given
  // folder is not the only place searched.
  expect(await resolve('docs/guide.md', join(core, 'docs/sub'))).toMatchObject({ kind: 'file' })
  expect(await resolve(core)).toMatchObject({ kind: 'directory' })
  // The home folder exists but is no approved root, so it is answered like something not found.
  expect(await resolve(homedir())).toMatchObject({ ok: false, kind: 'none' })
  expect(await resolve('""')).toEqual({ ok: false, kind: 'none', error: 'Empty link' })
})
