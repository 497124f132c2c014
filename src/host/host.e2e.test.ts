import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { PATIENCE } from '../../stand-ins/patience.ts'
import { removeFolder } from '../../stand-ins/remove-folder.ts'
import { createHost, type HostWindow, type Page } from './index.ts'
import { startTestHost, type TestHost } from './test-host.ts'

/** What reached the app, in order: messages, window events, new windows. */
const log: unknown[] = []
const windows: HostWindow[] = []
const held: (() => void)[] = []
let app: TestHost
const userDataFolder = mkdtempSync(join(tmpdir(), 'host-data-'))

async function onRequest(_page: Page, channel: string, args: unknown[]) {
  log.push([channel, ...args])
  if (channel === 'fail') throw Object.assign(new Error('Path does not exist'), { kind: 'gone' })
  if (channel === 'hold') await new Promise<void>((resolve) => held.push(resolve))
  if (channel === 'repeat') return String(args[0]).repeat(Number(args[1]))
  if (channel === 'save') {
    await new Promise((resolve) => setTimeout(resolve, 100))
    log.push(`saved ${args[0]}`)
  }
  return args[0]
}

const logged = (entry: unknown) =>
  vi.waitFor(() => expect(log).toContainEqual(entry), PATIENCE.expect.poll)

beforeAll(async () => {
  // What a killed app leaves behind must not keep the next one from starting.
  mkdirSync(join(userDataFolder, 'chromium'))
  symlinkSync('another-computer-4711', join(userDataFolder, 'chromium', 'SingletonLock'))
  writeFileSync(join(userDataFolder, 'instance-1'), '')
  vi.spyOn(console, 'warn').mockImplementation((text) => void log.push(text))
  app = await startTestHost({
    userDataFolder,
    onRequest,
    onMessage: (_page, channel, args) => log.push([channel, ...args]),
    onWindowCreated(window) {
      windows.push(window)
      for (const event of ['closed', 'crashed', 'reloading'] as const)
        window.on(event, () => log.push(`${window.kind} ${event}`))
    },
    onStartedAgain: (startArguments) => log.push(['started again', ...startArguments]) > 0,
    schemes: {
      private: (url) => ({
        status: 200,
        headers: { 'Content-Type': 'text/html' },
        body: `<script>
          parent.postMessage(['${url}', origin, typeof bridge, typeof __hostSend], '*')
          addEventListener('keydown', ({ key }) => parent.postMessage('key in the frame: ' + key, '*'))
        </script>`,
      }),
    },
  })
  await logged(['loaded'])
})

afterAll(async () => {
  await app.stop()
  await removeFolder(userDataFolder)
})

test('the bridge keeps order, absent values and what is told of an error', async () => {
  log.length = 0
  const answers = await app.page.evaluate(async () => {
    const first = bridge.request('first', [undefined, null, { text: '\ud83d \0 é' }])
    bridge.send('second', [undefined])
    const third = bridge.request('fail', []).catch((error) => [String(error), error.kind])
    return [(await first) === undefined, await bridge.request('fourth', [null]), await third]
  })
  expect(answers).toEqual([true, null, ['Error: Path does not exist', 'gone']])
  expect(log).toStrictEqual([
    ['first', undefined, null, { text: '\ud83d \0 é' }],
    ['second', undefined],
    ['fail'],
    ['fourth', null],
  ])
})

test('pushes arrive in order, whatever their size, and survive a failing listener', async () => {
  const received = app.page.evaluate(
    () =>
      new Promise((resolve) => {
        const sizes: unknown[] = []
        bridge.listen('data', () => {
          throw new Error('Listener failed')
        })
        bridge.listen('data', (payload) => {
          if (payload === undefined) resolve(sizes)
          else sizes.push(typeof payload === 'string' ? payload.length : JSON.stringify(payload))
        })
        bridge.send('listening', [])
      }),
  )
  await logged(['listening'])
  const sizes = [1, 300_000, 10, 4_500_000, 2]
  for (const size of sizes) app.window.page.send('data', 'x'.repeat(size))
  app.window.page.send('data', JSON.parse('{"__proto__":1}'))
  app.window.page.send('data')
  expect(await received).toEqual([...sizes, '{"__proto__":1}'])
})

test('long texts pass whole, and one that is too long fails alone', async () => {
  const [length, echoed, ...failures] = await app.page.evaluate(async () => {
    // Cut anywhere, some character would fall in two.
    const text = `x${'\ud83d\ude00"\\'.repeat(600_000)}`
    const answers = [
      bridge.request('repeat', ['"', 9_000_000]).then((answer) => String(answer).length),
      bridge.request('echo', [text]).then((answer) => answer === text),
      bridge.request('repeat', ['x', 140_000_000]).catch(String),
      bridge.request('echo', ['x'.repeat(140_000_000)]).catch(String),
    ]
    return Promise.all(answers)
  })
  expect([length, echoed]).toEqual([9_000_000, true])
  for (const failure of failures) expect(failure).toMatch(/too large .* \(141 MB\)/)
  log.length = 0
})

test('only the main frame reaches the host, and a private scheme has an origin apart', async () => {
  log.length = 0
  const seen = await app.page.evaluate(
    () =>
      new Promise((resolve) => {
        const blank = document.body.appendChild(document.createElement('iframe'))
        const binding = (blank.contentWindow as unknown as Record<string, unknown>).__hostSend
        if (typeof binding === 'function') binding('["message","forged",[]]')
        addEventListener('message', ({ data }) => resolve(data))
        const frame = document.createElement('iframe')
        frame.setAttribute('sandbox', 'allow-scripts')
        frame.src = 'https://private.localhost/host/page.html'
        document.body.append(frame)
      }),
  )
  expect(seen).toEqual(['private://host/page.html', 'null', 'undefined', 'undefined'])
  await app.page.evaluate(() => bridge.request('after', []))
  expect(log).toEqual([['after']])
})

test('the window stays on the shell, under the name of the app', async () => {
  expect(await app.page.title()).toBe('Test')
  log.length = 0
  // Only after the answer: the page can't give one once it has left.
  const goTo = (url: string) =>
    app.page.evaluate((target) => void setTimeout(() => location.assign(target)), url)
  await app.page.evaluate(() => Object.assign(globalThis, { isUntouched: true }))
  for (const url of ['https://example.com/', 'https://orrelin-os.localhost/other.html']) {
    await goTo(url)
    await logged(`[orrelin-os] Blocked top-level navigation outside app shell: ${url}`)
  }
  expect(await app.page.evaluate(() => 'isUntouched' in globalThis)).toBe(true)

  // No request is made for a blob, so it can only be undone.
  await app.page.evaluate(() => location.assign(URL.createObjectURL(new Blob(['']))))
  await logged(['loaded'])
  // The page is back before the test's own view of it.
  await app.page.waitForFunction(() => !('isUntouched' in globalThis))

  // A blank document inherits the shell's origin, but nobody listens to it.
  log.length = 0
  await goTo('about:blank')
  await app.page.waitForURL('about:blank')
  await app.page.evaluate(() => bridge.send('from nowhere', []))
  await goTo('https://orrelin-os.localhost/index.html')
  await app.page.waitForURL('**/index.html')
  await logged(['loaded'])
  expect(log).not.toContainEqual(['from nowhere'])
})

test('a page opens its own popout and nothing else; it closes with its parent', async () => {
  log.length = 0
  const nextPage = app.browser.contexts()[0]!.waitForEvent('page')
  const second = await app.host.openWindow()
  const opener = await nextPage
  await opener.waitForFunction(() => 'bridge' in globalThis)
  await opener.evaluate(() => {
    open('https://example.com/')
    open('about:blank')
    Object.assign(globalThis, { popout: open('/popout.html') })
  })
  await expect.poll(() => windows.at(-1)?.kind).toBe('popout')
  await opener.waitForFunction(
    () => (globalThis as unknown as { popout: Window }).popout.document.title === 'Popout',
  )
  const drawn = await opener.evaluate(() => {
    const { popout } = globalThis as unknown as { popout: Window & { bridge?: unknown } }
    popout.document.body.textContent = 'Drawn by the opener'
    popout.location.href = 'https://example.com/'
    popout.open('/popout.html')
    return [typeof popout.bridge, '__hostSend' in popout]
  })
  expect(drawn).toEqual(['undefined', false])
  const popout = app.browser
    .contexts()[0]!
    .pages()
    .find((page) => page.url().endsWith('popout.html'))
  expect(await popout!.textContent('body')).toBe('Drawn by the opener')
  expect(windows.filter(({ kind }) => kind === 'popout')).toHaveLength(1)
  second.close()
  await logged('popout closed')
  expect(log).toContain('main closed')
})

test('a private frame is answered and heard for as long as it lives, in popouts too', async () => {
  log.length = 0
  await app.page.evaluate(() => {
    const popout = open('/popout.html')!
    Object.assign(globalThis, { popout })
    return new Promise((resolve) => popout.addEventListener('load', resolve))
  })
  const popout = app.browser
    .contexts()[0]!
    .pages()
    .find((page) => page.url().endsWith('popout.html'))!
  for (const page of [app.page, popout]) {
    const frame = page.locator('#private')
    await page.evaluate(() => {
      const heard: unknown[] = []
      const element = document.createElement('iframe')
      Object.assign(globalThis, { heard })
      element.id = 'private'
      element.setAttribute('sandbox', 'allow-scripts')
      document.body.replaceChildren(element)
      addEventListener('message', ({ data }) => heard.push(data))
      for (const type of ['pointerdown', 'keydown'])
        addEventListener(type, (event) => {
          heard.push([type, (event.target as Element).id, (event as KeyboardEvent).key])
        })
    })
    const heard = () => page.evaluate(() => (globalThis as unknown as { heard: unknown[] }).heard)
    for (const name of ['first', 'second', 'third']) {
      await frame.evaluate((element, path) => {
        ;(element as HTMLIFrameElement).src = `https://private.localhost/${path}`
      }, name)
      await expect
        .poll(heard)
        .toContainEqual([`private://${name}`, 'null', 'undefined', 'undefined'])
    }
    await frame.click()
    await page.keyboard.press('Control+w')
    await page.keyboard.press('x')
    await expect
      .poll(heard)
      .toEqual(
        expect.arrayContaining([
          ['pointerdown', 'private', undefined],
          ['keydown', 'private', 'w'],
          'key in the frame: x',
        ]),
      )
    expect(await heard()).not.toContain('key in the frame: w')
  }
  await popout.close()
  await logged('popout closed')
})

test('a sign zooms also where Chromium takes its key for a digit', async () => {
  const zoom = () => app.page.evaluate(() => devicePixelRatio)
  const before = await zoom()
  const session = await app.page.context().newCDPSession(app.page)
  const french = { key: '-', code: 'Digit6', windowsVirtualKeyCode: 54, modifiers: 2 }
  await session.send('Input.dispatchKeyEvent', { ...french, type: 'rawKeyDown' })
  await expect.poll(zoom).toBeLessThan(before)
  await app.page.keyboard.press('Control+0')
  await session.detach()
})

test('a reload is announced before the new page speaks, and ends what the old one waited for', async () => {
  log.length = 0
  await app.page.evaluate(() => void bridge.request('hold', []))
  await app.page.reload()
  await app.page.evaluate(() => bridge.request('new page', []))
  held.pop()!()
  expect(log).toEqual([['hold'], 'main reloading', ['loaded'], ['new page']])
})

test('the path behind a real file is known, and none behind a made-up one', async () => {
  const file = join(app.folder, 'index.html')
  await app.page.setContent('<input type="file">')
  const session = await app.page.context().newCDPSession(app.page)
  const { root } = await session.send('DOM.getDocument', { depth: -1 })
  const { nodeId } = await session.send('DOM.querySelector', {
    nodeId: root.nodeId,
    selector: 'input',
  })
  await session.send('DOM.setFileInputFiles', { nodeId, files: [file] })
  const paths = await app.page.evaluate(() => {
    const [real] = document.querySelector('input')!.files!
    return Promise.all([real, new File(['x'], '/etc/passwd'), null].map(bridge.filePath))
  })
  expect(paths).toEqual([file, '', ''])
  expect([file, '/etc/passwd', ''].map(app.host.wasDropped)).toEqual([true, false, false])
})

test('dialogs are answered in windows of their own', async () => {
  const context = app.browser.contexts()[0]!
  const nextDialog = async () => {
    const dialog = await context.waitForEvent('page')
    await dialog.getByRole('button').first().waitFor()
    return dialog
  }
  const choose = async (key: string) => {
    const dialog = nextDialog()
    const answer = app.host.showMessageBox({
      type: 'question',
      title: 'Delete',
      message: 'Delete <b>all</b>?',
      buttons: ['Delete', 'Archive', 'Keep'],
      defaultIndex: 1,
      parent: app.window,
    })
    // The window closes under the key that answers it.
    await (await dialog).keyboard.press(key).catch(() => {})
    return answer
  }
  expect(await choose('Enter')).toBe(1)
  expect(await choose('Escape')).toBe(2)

  mkdirSync(join(app.folder, 'projects', 'A & B'), { recursive: true })
  symlinkSync(app.folder, join(app.folder, 'projects', 'linked'))
  const dialog = nextDialog()
  const picked = app.host.pickFolder({ title: 'Choose', defaultPath: app.folder })
  // One is enough, however often a page asks.
  expect(await app.host.pickFolder({ title: 'Choose' })).toEqual([])
  const picker = await dialog
  await picker.getByLabel('Folder', { exact: true }).fill('nowhere')
  await picker.keyboard.press('Enter')
  expect(await picker.getByRole('alert').textContent()).toBe('There is no such folder.')
  await picker.getByLabel('Folder', { exact: true }).fill('../projects')
  await picker.keyboard.press('Enter')
  // A link can't pass for a folder beside it.
  await picker.getByRole('link', { name: 'linked' }).click()
  await picker.getByText(`A link leads to ${realpathSync(app.folder)}`, { exact: true }).waitFor()
  await picker.getByLabel('Folder', { exact: true }).fill('..')
  await picker.keyboard.press('Enter')
  await picker.getByRole('link', { name: 'A & B' }).click()
  await picker.getByText('No folders in here.').waitFor()
  const name = picker.getByLabel('Name of a new folder')
  await name.fill('../C')
  await picker.keyboard.press('Enter')
  expect(await picker.getByRole('alert').textContent()).toBe("A folder's name can't hold slashes.")
  await name.fill('C "1"')
  await picker.keyboard.press('Enter')
  // The new folder is open already, and the next press chooses it.
  await picker.locator('.main:focus').waitFor()
  picker.keyboard.press('Enter').catch(() => {})
  expect(await picked).toEqual([join(app.folder, 'projects', 'A & B', 'C "1"')])
})

test('a folder that is picked answers the latest question, and none before it', async () => {
  const ask = async (title: string) => {
    const opened = app.browser.contexts()[0]!.waitForEvent('page')
    const picked = app.host.pickFolder({ title, defaultPath: app.folder })
    const picker = await opened
    await picker.getByRole('heading', { name: title }).waitFor()
    return { picker, picked }
  }
  const first = await ask('Where is “Shop” now?')
  const second = await ask('Where is “Blog” now?')
  second.picker
    .getByRole('button', { name: 'Choose this folder' })
    .click()
    .catch(() => {})
  expect(await Promise.all([first.picked, second.picked])).toEqual([[], [app.folder]])
})

test('a crashed frame comes back in its page, and a crashed page in its window', async () => {
  await app.page.evaluate(() => {
    addEventListener('message', () => bridge.send('frame loaded', []))
    const frame = document.createElement('iframe')
    frame.setAttribute('sandbox', 'allow-scripts')
    // With a fragment, the same address again is no reason to load.
    frame.src = 'https://private.localhost/graph#place'
    document.body.replaceChildren(frame)
  })
  await logged(['frame loaded'])
  const session = await app.page.context().newCDPSession(app.page)
  const frame = await app.page.context().newCDPSession(app.page.frames()[1]!)
  log.length = 0
  frame.send('Page.crash').catch(() => {})
  await logged(['frame loaded'])

  log.length = 0
  session.send('Page.crash').catch(() => {})
  await logged(['loaded'])
  expect(log).toEqual(['main crashed', ['loaded']])
  expect(app.window.isDestroyed).toBe(false)
})

test('a second start hands over what it was started for, and is over', async () => {
  expect(await createHost({ ...app.options, startArguments: ['/made/up.md'] })).toBeUndefined()
  expect(log).toContainEqual(['started again', '/made/up.md'])
})

test('what a leaving page asks for is done, whichever way it goes', async () => {
  const sayGoodbye = (page: typeof app.page, way: string) =>
    page.evaluate((text) => {
      for (const type of ['pagehide', 'unload'])
        addEventListener(type, () => void bridge.request('save', [`${text}, ${type}`]))
    }, way)
  const openWindow = async () => {
    const nextPage = app.browser.contexts()[0]!.waitForEvent('page')
    const window = await app.host.openWindow()
    const page = await nextPage
    await page.waitForFunction(() => 'bridge' in globalThis)
    return { window, page }
  }
  const closed = await openWindow()
  const kept = await openWindow()
  log.length = 0
  await sayGoodbye(kept.page, 'reload')
  await kept.page.reload()
  await sayGoodbye(closed.page, 'window closed')
  closed.window.close()
  await logged('main closed')
  await sayGoodbye(kept.page, 'quit')
  await app.host.stop()
  expect(log.filter((entry) => /^saved/.test(String(entry)))).toEqual(
    ['reload', 'window closed', 'quit'].flatMap((way) => [
      `saved ${way}, pagehide`,
      `saved ${way}, unload`,
    ]),
  )
})
