import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createHost, type HostWindow, type Page } from './index.ts'
import { startTestHost, type TestHost } from './test-host.ts'

/** What reached the app, in order: messages, window events, new windows. */
const log: unknown[] = []
const windows: HostWindow[] = []
const held: (() => void)[] = []
let app: TestHost
const userDataFolder = mkdtempSync(path.join(tmpdir(), 'host-data-'))

async function onRequest(_page: Page, channel: string, args: unknown[]) {
  log.push([channel, ...args])
  if (channel === 'fail') throw new Error('Path is outside approved roots')
  if (channel === 'hold') await new Promise<void>((resolve) => held.push(resolve))
  return args[0]
}

const logged = (entry: unknown) => vi.waitFor(() => expect(log).toContainEqual(entry))

beforeAll(async () => {
  // What a killed app leaves behind must not keep the next one from starting.
  mkdirSync(path.join(userDataFolder, 'chromium'))
  symlinkSync('another-computer-4711', path.join(userDataFolder, 'chromium', 'SingletonLock'))
  writeFileSync(path.join(userDataFolder, 'instance.sock'), '')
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
    schemes: {
      private: (url) => ({
        status: 200,
        headers: { 'Content-Type': 'text/html' },
        body: `<script>parent.postMessage(['${url}', origin, typeof bridge, typeof __hostSend], '*')</script>`,
      }),
    },
  })
  await logged(['loaded'])
})

afterAll(async () => {
  await app.close()
  rmSync(userDataFolder, { recursive: true, force: true })
})

test('the bridge keeps order, absent values and error messages', async () => {
  log.length = 0
  const answers = await app.page.evaluate(async () => {
    const first = bridge.request('first', [undefined, null, { text: '\ud83d \0 é' }])
    bridge.send('second', [undefined])
    const third = bridge.request('fail', []).catch(String)
    return [(await first) === undefined, await bridge.request('fourth', [null]), await third]
  })
  expect(answers).toEqual([true, null, 'Error: Path is outside approved roots'])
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
  const goTo = (url: string) => app.page.evaluate((target) => void location.assign(target), url)
  await app.page.evaluate(() => Object.assign(globalThis, { isUntouched: true }))
  for (const url of ['https://example.com/', 'https://orrelin-os.localhost/other.html']) {
    await goTo(url)
    await logged(`[orrelin-os] Blocked top-level navigation outside app shell: ${url}`)
  }
  expect(await app.page.evaluate(() => 'isUntouched' in globalThis)).toBe(true)

  // No request is made for a blob, so it can only be undone.
  await app.page.evaluate(() => location.assign(URL.createObjectURL(new Blob(['']))))
  await logged(['loaded'])

  // A blank document inherits the shell's origin, but nobody listens to it.
  log.length = 0
  await goTo('about:blank')
  await app.page.waitForURL('about:blank')
  await app.page.evaluate(() => bridge.send('from nowhere', []))
  await goTo('https://orrelin-os.localhost/index.html')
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
  await vi.waitFor(() => expect(windows.at(-1)?.kind).toBe('popout'))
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

test('a reload is announced before the new page speaks, and ends what the old one waited for', async () => {
  log.length = 0
  await app.page.evaluate(() => void bridge.request('hold', []))
  await app.page.reload()
  await app.page.evaluate(() => bridge.request('new page', []))
  held.pop()!()
  expect(log).toEqual([['hold'], 'main reloading', ['loaded'], ['new page']])
})

test('the path behind a real file is known, and none behind a made-up one', async () => {
  const file = path.join(app.folder, 'index.html')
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

  mkdirSync(path.join(app.folder, 'projects', 'A & B'), { recursive: true })
  const dialog = nextDialog()
  const picked = app.host.pickFolder({ title: 'Choose', defaultPath: app.folder })
  const picker = await dialog
  await picker.getByLabel('Folder', { exact: true }).fill('nowhere')
  await picker.keyboard.press('Enter')
  expect(await picker.getByRole('alert').textContent()).toBe('There is no such folder.')
  await picker.getByLabel('Folder', { exact: true }).fill('../projects')
  await picker.keyboard.press('Enter')
  await picker.getByRole('link', { name: 'A & B' }).click()
  await picker.getByText('No folders in here.').waitFor()
  picker
    .getByRole('button', { name: 'Choose' })
    .click()
    .catch(() => {})
  expect(await picked).toEqual([path.join(app.folder, 'projects', 'A & B')])
})

test('a crashed page comes back in its window', async () => {
  log.length = 0
  const session = await app.page.context().newCDPSession(app.page)
  session.send('Page.crash').catch(() => {})
  await logged(['loaded'])
  expect(log).toEqual(['main crashed', ['loaded']])
  expect(app.window.isDestroyed).toBe(false)
})

test('a second app on the same folder is refused with the reason', async () => {
  await expect(createHost(app.options)).rejects.toThrow('Test is already running')
})
