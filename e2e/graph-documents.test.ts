import { join } from 'node:path'
import { type Browser, chromium, type Frame, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../src/host/find-chromium.mjs'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { joinToApp } from '../src/main/constellation/core-graph.ts'
import { createConstellationDocuments } from '../src/main/constellation/documents.ts'
import { buildAgentGraph } from '../src/main/constellation/folder-graph/model.ts'
import { renderGraphFromModel } from '../src/main/constellation/folder-graph/page.ts'
import { fillPage } from '../src/main/engine/graph/fill-page.ts'
import type { CoreGraph } from '../src/main/engine/graph/model.ts'
import type { ActivityRow } from '../src/shared/constellation/document-types.ts'
import { frameAddress } from '../src/shared/constellation/document-url.ts'
import { type ControlMessage, controlMessage } from '../src/shared/constellation/messages.ts'

/** The built documents in a real frame, around a renderer whose nodes are clicked by id. */

const BUILT = join(import.meta.dirname, '..', 'dist', 'main')
const RENDERER = `KelvoGraph = { mount(canvas, model, options) {
  clickNode = (id) => options.onNodeClick(model.nodes.find((node) => node.id === id))
  clickBackground = options.onBackgroundClick
  return { setMode() {}, focusNode(id) { document.title = id } }
} }`

declare function clickNode(id: string): void
declare function clickBackground(): void

let browser: Browser
let page: Page
const documents = createConstellationDocuments()

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() })
  page = await browser.newPage()
  await page.route('**/*', (route) => {
    const url = route.request().url()
    if (url === 'https://shell.localhost/') {
      const body = `<iframe sandbox="allow-scripts" style="width:1200px;height:300px"></iframe>
        <script>messages = []
        place = ''
        onmessage = ({ data }) => {
          if (data.type === 'placeChanged') place = data.place
          else messages.push(data)
        }</script>`
      return route.fulfill({ contentType: 'text/html', body })
    }
    const { status, headers, body } = documents.respond(
      url.replace('https://qov-constellation.localhost/', 'qov-constellation://'),
    )
    return route.fulfill({ status, headers, body: String(body) })
  })
})
afterAll(() => browser?.close())

/** Opens a document with the operator at `place` in the graph. */
async function show(render: (renderer: string) => string, place?: string): Promise<Frame> {
  const folder = temporaryFolder({ 'renderer.js': RENDERER })
  const url = documents.constellationDocumentUrl('test', render(join(folder, 'renderer.js')))
  await page.goto('https://shell.localhost/')
  const address = frameAddress(url, place)
  const loaded = page.waitForEvent('framenavigated', (frame) => frame.url() === address)
  await page.evaluate((address) => {
    document.querySelector('iframe')!.src = address
  }, address)
  const frame = await loaded
  await frame.waitForFunction(() => 'clickNode' in globalThis)
  return frame
}

/** What the page was told since it was last asked. */
async function told(): Promise<unknown[]> {
  await page.waitForFunction('messages.length > 0')
  const messages = (await page.evaluate('messages.splice(0)')) as Record<string, unknown>[]
  return messages.map(({ source, ...message }) => {
    expect(source).toBe('kelvo-constellation')
    return message
  })
}

async function control(message: ControlMessage): Promise<void> {
  await page.evaluate(
    (posted) => document.querySelector('iframe')!.contentWindow!.postMessage(posted, '*'),
    controlMessage(message),
  )
}

const showFolder = (folder: string, place?: string) =>
  show(
    (renderer) =>
      renderGraphFromModel(
        { page: join(BUILT, 'folder-page.html'), renderer },
        buildAgentGraph(folder),
      ),
    place,
  )

/** With the meta data that every graph of the Core has. */
const coreGraph = (nodes: CoreGraph['nodes'], activity: ActivityRow[] = []): CoreGraph => ({
  nodes,
  links: [],
  meta: {
    generatedAtMs: 1,
    health: { score: 'healthy', stale: 0 },
    priorities: [],
    systemLayout: [],
    legend: [{ fn: 'Clients', agent: 'bucket', color: '#ffffff', count: 3 }],
    activity,
  },
})

const showCore = (graph: CoreGraph, place?: string) =>
  show(
    (renderer) =>
      joinToApp(
        fillPage({ page: join(BUILT, 'engine', 'core-page.html'), renderer }, graph),
        join(BUILT, 'engine'),
      ),
    place,
  )

test('a folder opens what it holds and lists the rest', async () => {
  const names = Array.from({ length: 12 }, (_, index) => `video ${index + 10}.mp4`)
  const hostile = 'news <\u2028script>$& "x".md'
  const folder = temporaryFolder(
    Object.fromEntries([...names, hostile, 'brand/a.md'].map((name) => [name, ''])),
  )
  const frame = await showFolder(folder)
  const click = (id: string) => frame.evaluate((node) => clickNode(node), id)

  await click('sat:lumo:0')
  expect(await told()).toEqual([
    { type: 'browsePath', path: join(folder, 'brand'), label: 'Brand' },
  ])
  await click('sat:wescot:0')
  expect(await told()).toEqual([{ type: 'openFile', path: join(folder, hostile) }])
  await click('sat:ithra:0')
  expect(await told()).toEqual([
    { type: 'nodeSelected', nodeId: 'sat:ithra:0', label: 'HIPAA', nodePath: '' },
  ])

  await click('agent:lumo')
  expect(await told()).toEqual([{ type: 'nodeInspected', nodeId: 'agent:lumo' }])
  const inspector = frame.locator('#insp')
  expect(await inspector.locator('h1, .subtitle, h2 span').allInnerTexts()).toEqual([
    'Creative',
    'Lumo · Creative',
    '13',
  ])
  expect(await inspector.locator('.item').count()).toBe(8)
  await inspector.getByRole('button', { name: 'Video 10' }).click()
  expect(await told()).toEqual([{ type: 'openFile', path: join(folder, 'video 10.mp4') }])
  await click('agent:wescot')
  expect(await told()).toHaveLength(1)
  expect(await inspector.locator('.item').innerText()).toContain('News <')
  await frame.evaluate(() => clickBackground())
  expect(await inspector.isVisible()).toBe(false)

  await control({ type: 'focusNode', id: 'agent:oskin', label: 'Oskin' })
  await frame.waitForFunction(() => document.title === 'agent:oskin')

  // To the core, the first agent, the next one and what that one suggests.
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter']) {
    await frame.locator('#graph').press(key)
  }
  expect(await told()).toMatchObject([{ type: 'nodeSelected', nodeId: 'sat:truvo:0' }])
})

test("the Core's page joins the app once for each key and click", async () => {
  const node = { id: 'root', type: 'root', label: 'Mind', color: '#ffffff' } as const
  const graph = coreGraph(
    [
      {
        ...node,
        files: ['agents/registry.json'],
        folders: ['site.js'],
        notifications: ['read reports/weekly-2024.md', 'logs in runs.jsonl', 'nothing'],
      },
    ],
    [
      {
        when: new Date(Date.now() - 5_400_000).toISOString(),
        repo: 'shop',
        host: 'mac',
        subject: '</script><b>bold</b>',
      },
    ],
  )
  const frame = await showCore(graph)
  const panels = frame.locator('.panel:is(.khronos, .legend)')
  expect(await panels.filter({ visible: true }).count()).toBe(0)
  await control({ type: 'setChrome', target: 'activity', visible: true })
  await frame.locator('.commit').waitFor()
  expect(await frame.locator('.commit').innerText()).toBe('2h ago\nshop\nmac\n</script><b>bold</b>')

  await frame.evaluate(() => clickNode('root'))
  expect(await told()).toMatchObject([{ type: 'nodeSelected', nodeId: 'root' }])
  const info = frame.locator('#info')
  const openable = info.locator('.kelvo-openable')
  await openable.nth(1).waitFor()
  expect(
    await openable.evaluateAll((rows) => rows.map((row) => (row as HTMLElement).title)),
  ).toEqual(['Open reports/weekly-2024.md in Orrelin OS', 'Open runs.jsonl in Orrelin OS'])
  const registry = info.getByRole('button', { name: 'agents/registry.json' })
  const opened = [{ type: 'openFile', path: 'agents/registry.json' }]
  await registry.click()
  expect(await told()).toEqual(opened)
  for (const key of ['Enter', ' ']) {
    await registry.press(key)
    expect(await told()).toEqual(opened)
  }
  await openable.first().press('Enter')
  expect(await told()).toEqual([{ type: 'openFile', path: 'reports/weekly-2024.md' }])
  await info.getByRole('button', { name: 'site.js' }).click()
  expect(await told()).toMatchObject([{ type: 'browsePath', path: 'site.js' }])

  await page.keyboard.press('Control+/')
  await page.keyboard.press('/')
  await page.keyboard.press('Shift+/')
  // The first closes the panel.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await page.waitForFunction('messages.length > 2')
  expect(await told()).toEqual([
    { type: 'shortcut', key: '/' },
    { type: 'shortcut', key: '?' },
    { type: 'shortcut', key: 'Escape' },
  ])

  await control({ type: 'setChrome', target: 'branches', visible: false })
  await frame.locator('.legend').waitFor({ state: 'hidden' })
  expect(await frame.locator('.khronos').isVisible()).toBe(true)
})

const VIDEOS = Array.from({ length: 7 }, (_, index) => `video ${index + 10}.mp4`)

test.each([
  {
    graph: 'folder',
    panel: '#insp',
    nodes: ['agent:lumo', 'agent:wescot'],
    open: (videos: string[], place?: string) => {
      const names = [...videos, ...VIDEOS.map((_, index) => `news ${index}.md`)]
      return showFolder(temporaryFolder(Object.fromEntries(names.map((name) => [name, '']))), place)
    },
  },
  {
    graph: 'Core',
    panel: '#info',
    nodes: ['videos', 'news'],
    open: (files: string[], place?: string) => {
      const node = { type: 'bucket', label: 'Files', color: '#ffffff', files: VIDEOS } as const
      const videos = { ...node, id: 'videos', workflows: files }
      return showCore(coreGraph([videos, { ...node, id: 'news' }]), place)
    },
  },
])('$graph graph: the inspector stays where it is read when a file appears above', async (kind) => {
  const [read, other] = kind.nodes as [string, string]
  const panelOf = (frame: Frame) => frame.locator(kind.panel)
  const readRow = (frame: Frame) => panelOf(frame).getByRole('button', { name: 'video 11' }).first()

  const before = await kind.open(VIDEOS)
  await before.evaluate((id) => clickNode(id), read)
  await readRow(before).evaluate((row) => row.scrollIntoView())
  await page.waitForFunction('place.includes("scrolled")')
  const { y } = (await readRow(before).boundingBox())!
  const place = (await page.evaluate('place')) as string

  const after = await kind.open(['a video.mp4', ...VIDEOS], place)
  expect((await readRow(after).boundingBox())!.y).toBeCloseTo(y, 0)
  await after.evaluate((id) => clickNode(id), other)
  expect(await panelOf(after).evaluate((panel) => panel.scrollTop)).toBe(0)
})
