import { afterEach, expect, test, vi } from 'vitest'
import type { ConstellationModel } from '../src/shared/constellation/model-types.ts'
import { type GraphDocument, openGraphDocument } from '../stand-ins/graph-document.ts'

/** So small a graph is fitted at the largest zoom, 2.2: the branch stands 220 pixels from the core. */
const model: ConstellationModel = {
  nodes: [
    { id: 'root', type: 'root', label: 'Core', x: 0, y: 0, layoutLocked: true },
    { id: 'branch', type: 'bucket', label: 'Branch', x: 100, y: 0, layoutLocked: true },
  ],
  links: [
    { source: 'root', target: 'branch', standby: true },
    { source: 'root', target: 'missing' },
  ],
}
const core = { x: 530, y: 400 }
const branch = { x: 750, y: 400 }
const nowhere = { x: 640, y: 700 }

let graph: GraphDocument
afterEach(() => graph.stop())

const takeCalls = () => graph.frame.evaluate(() => calls.splice(0))
const eventually = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 20_000 })

/** Resolves once the second fit has put the nodes where the tests expect them. */
async function open(variant: 'core' | 'folder') {
  graph = await openGraphDocument(variant, model)
  await graph.frame.waitForFunction(() => drawn.at(-1)! > drawn[0]! + 300)
}

async function press(from: { x: number; y: number }, to = from) {
  const { mouse } = graph.page
  await mouse.move(from.x, from.y)
  await mouse.down()
  if (to !== from) await mouse.move(to.x, to.y)
  await mouse.up()
}

test('a folder graph answers the mouse, and any movement makes a press a drag', async () => {
  await open('folder')
  await press(branch)
  expect(await takeCalls()).toEqual(['hover branch', 'click branch'])
  await press(branch, { x: branch.x + 1, y: branch.y })
  expect(await takeCalls()).toEqual([])
  await press(nowhere)
  expect(await takeCalls()).toEqual(['hover null', 'background'])
  // A drag of the ground takes the graph along.
  await press(nowhere, { x: nowhere.x + 50, y: nowhere.y - 100 })
  await eventually(async () => {
    await graph.page.mouse.move(core.x + 49, core.y - 100)
    await graph.page.mouse.move(core.x + 50, core.y - 100)
    expect(await takeCalls()).toContain('hover root')
  })
})

test('a click in the graph of the Core forgives a wobble and brings its node to the middle', async () => {
  await open('core')
  await press(branch, { x: branch.x + 3, y: branch.y })
  expect(await takeCalls()).toEqual(['hover branch', 'click branch'])
  // The mouse only hovers: a press would stop the camera on its way.
  await eventually(async () => {
    await graph.page.mouse.move(640, 399)
    await graph.page.mouse.move(640, 400)
    expect(await takeCalls()).toContain('hover branch')
  })
})

test('only the page around it pauses the graph, and the script keeps to itself', async () => {
  await open('folder')
  expect(graph.script).not.toMatch(/<\/script|__CLIENT__|__KELVO_DATA__/i)
  expect(await graph.frame.evaluate('Object.keys(KelvoGraph)')).toEqual(['mount'])

  const drawnSoon = async () => {
    const before = (await graph.drawnFrames()).length
    await new Promise((resolve) => setTimeout(resolve, 400))
    return (await graph.drawnFrames()).length - before
  }
  await graph.frame.evaluate(() =>
    postMessage({ source: 'kelvo-os-control', type: 'setPaused', paused: true }, '*'),
  )
  await eventually(async () => expect(await drawnSoon()).toBeGreaterThan(0))
  await graph.control({ type: 'setPaused', paused: true })
  await eventually(async () => expect(await drawnSoon()).toBe(0))
  // Beside another view the graph stays in sight: a new size must neither leave it blank nor cut it.
  const { length } = await graph.drawnFrames()
  await graph.page.setViewportSize({ width: 200, height: 200 })
  await eventually(async () => expect((await graph.drawnFrames()).length).toBeGreaterThan(length))
  await eventually(async () => expect(await drawnSoon()).toBe(0))
  await graph.page.mouse.move(33, 100)
  expect(await takeCalls()).toContain('hover root')
  await graph.control({ type: 'setPaused', paused: false })
  await eventually(async () => expect(await drawnSoon()).toBeGreaterThan(0))
})

test('when the graphics process has crashed, even a resting graph is whole again', async () => {
  // So many and so small that they share pictures of their light.
  const nodes = Array.from({ length: 120 }, (_, index) => {
    const place = { x: 2000 * Math.cos(index), y: 2000 * Math.sin(index) }
    return { id: `${index}`, type: 'subbucket', label: '', layoutLocked: true, ...place } as const
  })
  graph = await openGraphDocument('folder', { nodes, links: [] })
  await graph.frame.waitForFunction(() => drawn.at(-1)! > drawn[0]! + 300)
  await graph.control({ type: 'setPaused', paused: true })
  const lights = () =>
    graph.frame.evaluate(() => {
      const { width, height } = document.querySelector('canvas')!
      const context = document.querySelector('canvas')!.getContext('2d')!
      const { data } = context.getImageData(0, 0, width, height)
      return data.filter((value, index) => index % 4 === 2 && value > 60).length
    })
  const before = await lights()
  expect(before).toBeGreaterThan(nodes.length)

  await graph.frame.evaluate(() => {
    document.querySelector('canvas')!.addEventListener('contextrestored', () => calls.push('back'))
  })
  const session = await graph.page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  process.kill(processInfo.find(({ type }) => type === 'GPU')!.id, 'SIGKILL')
  await eventually(async () => expect(await takeCalls()).toContain('back'))
  await eventually(async () => expect(await lights()).toBe(before))
})

test('the graph is as sharp as the screen that its window is moved to', async () => {
  await open('folder')
  const sharpness = () =>
    graph.frame.evaluate(() => {
      const canvas = document.querySelector('canvas')!
      return canvas.width / canvas.clientWidth
    })
  expect(await sharpness()).toBe(1)
  await graph.frame.evaluate(() => Object.assign(window, { devicePixelRatio: 2 }))
  await eventually(async () => expect(await sharpness()).toBe(2))
})
