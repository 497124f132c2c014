/*
 * Measures what drawing a graph of nodes costs, as a frame rate and as processor time, and returns
 * the results as figures. The drawing and the resting measurement each open a document of their
 * own, measure the graph, destroy it, and then measure plain shapes on the same canvas, so that
 * graph and yardstick meet the same page and machine. The groups run one after another, since side
 * by side they would compete for the processor that they measure. The figures from inside the app
 * come last.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { buildAgentGraph } from '../src/main/constellation/folder-graph/model.ts'
import type {
  ConstellationLink,
  ConstellationModel,
  ConstellationNode,
} from '../src/shared/constellation/model-types.ts'
import { type GraphDocument, openGraphDocument } from '../stand-ins/graph-document.ts'
import type { Figure } from './figure.ts'
import { measureInApp } from './graph-in-app.ts'

const NODES = 1000
const BRANCHES = ['mind', 'clients', 'outreach', 'creative', 'personal', 'growth', 'research']
const MEASURED_MS = 3000
/** The system counts processor time by samples, so a small share of it takes long to be told. */
const RESTING_MS = 9000

export async function run(): Promise<Figure[]> {
  return [...(await measureDrawing()), await measureResting(), ...(await measureInApp())]
}

/** The work for a graph that nobody touches, which drains a laptop's battery. */
async function measureResting(): Promise<Figure> {
  // The model is built from an empty folder, which can go at once: what follows uses the model
  // alone.
  const folder = mkdtempSync(join(tmpdir(), 'orrelin-bench-'))
  const model = buildAgentGraph(folder)
  rmSync(folder, { recursive: true })
  const graph = await openGraphDocument('folder', model)
  try {
    const resting = await measureWork(graph)
    // The graph must be gone before the bare shapes start, or its own work would count towards the
    // yardstick too.
    await graph.frame.evaluate('graph.destroy()')
    await graph.frame.evaluate(moveBareShapes, model.nodes.length)
    return {
      name: `Work for a resting graph of ${model.nodes.length} nodes, beside as many bare circles and lines`,
      value: resting,
      yardstick: await measureWork(graph),
      unit: 'ms a second',
      limit: 2.3,
    }
  } finally {
    await graph.stop()
  }
}

/** Processor time of pages and graphics together, which other work on the machine hardly changes. */
async function measureWork(graph: GraphDocument): Promise<number> {
  // `SystemInfo` is answered for the browser as a whole, so a session of the page would not do.
  const session = await graph.page.context().browser()!.newBrowserCDPSession()
  const workDone = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    // The browser process counts as zero but stays in the list. The times are seconds since each
    // process began, which is why callers subtract two readings.
    const times = processInfo.map(({ type, cpuTime }) => (type === 'browser' ? 0 : cpuTime))
    return times.reduce((sum, time) => sum + time, 0) * 1000
  }
  // The browser's own start and that of the document go on for seconds.
  await wait(4000)
  const before = await workDone()
  const started = performance.now()
  await wait(RESTING_MS)
  // Divides by the time that really passed, as the wait and the query take a little longer than
  // `RESTING_MS`. For example, 18 ms of work in 9 seconds gives 2 ms a second.
  return ((await workDone()) - before) / ((performance.now() - started) / 1000)
}

async function measureDrawing(): Promise<Figure[]> {
  const graph = await openGraphDocument('core', largeModel())
  try {
    // The force layout moves every node in every frame.
    await graph.frame.evaluate('graph.recook(1e9)')
    const moving = await measureFrames(graph)
    await graph.frame.evaluate('graph.destroy()')
    await graph.frame.evaluate(moveBareShapes, NODES)
    const bare = await measureFrames(graph)
    // Beside a yardstick, `least` is a share: if the bare shapes reach 25 frames a second, the
    // graph must reach 22.5. The second figure has no yardstick, so its limit is in plain
    // milliseconds.
    return [
      {
        name: `Frames of a graph of ${NODES} moving nodes, beside as many bare circles and lines`,
        value: moving.rate,
        yardstick: bare.rate,
        unit: 'a second',
        least: 0.9,
      },
      {
        name: 'Longest time between two of them',
        value: moving.longest,
        unit: 'ms',
        limit: 100,
      },
    ]
  } finally {
    await graph.stop()
  }
}

function largeModel(): ConstellationModel {
  const nodes: ConstellationNode[] = [{ id: 'root', type: 'root', label: 'Core', x: 0, y: 0 }]
  const links: ConstellationLink[] = []
  // Places a node at a distance and an angle in radians from its parent, which must have its own
  // place by then, and links the two.
  const add = (parent: ConstellationNode, node: ConstellationNode, reach: number, turn: number) => {
    const x = parent.x! + reach * Math.cos(turn)
    const y = parent.y! + reach * Math.sin(turn)
    nodes.push({ ...node, x, y, pulsing: true, notificationCount: 1 })
    links.push({ source: parent.id, target: node.id, standby: true })
  }
  for (const [index, bucket] of BRANCHES.entries()) {
    const turn = (index / BRANCHES.length) * 2 * Math.PI
    add(nodes[0]!, { id: bucket, type: 'bucket', label: bucket, bucket }, 360, turn)
  }
  const branches = nodes.slice(1)
  // Starts at 8, after the root and seven buckets, and adds 992 nodes to make `NODES`. They go
  // round the branches in turn: index 8 goes to `branches[1]`. Siblings are 7 radians apart, a
  // full turn and about 41 degrees, so they spread around their branch.
  for (let index = nodes.length; index < NODES; index += 1) {
    const branch = branches[index % branches.length]!
    const id = `group-${index}`
    const group = { id, type: 'subbucket', label: id, bucket: branch.bucket } as const
    add(branch, { ...group, phase: index }, 108, index)
  }
  return { nodes, links }
}

async function measureFrames(graph: GraphDocument): Promise<{ rate: number; longest: number }> {
  // Work that was still under way has ended by then.
  await wait(1000)
  const before = (await graph.drawnFrames()).length
  await wait(MEASURED_MS)
  const times = (await graph.drawnFrames()).slice(before)
  // `slice(1)` shifts the index, so `times[index]` is the frame before. Times of 0, 40 and 90 give
  // gaps of 40 and 50, a rate of 2 × 1000 / 90 = 22.2 and a longest gap of 50. It takes two frames
  // to have a gap at all.
  const gaps = times.slice(1).map((time, index) => time - times[index]!)
  return {
    rate: (gaps.length * 1000) / (times.at(-1)! - times[0]!),
    longest: Math.max(...gaps),
  }
}

/** Runs in the document: as many frames as the graph may draw, and nothing but plain shapes. */
function moveBareShapes(count: number): void {
  // The function is sent to the document as text, so it can't use the constants of this module and
  // gets the count as an argument.
  const canvas = document.querySelector('canvas')!
  const context = canvas.getContext('2d')!
  let lastDrawn = 0
  const onFrame = (now: number) => {
    requestAnimationFrame(onFrame)
    // The next frame is already asked for, so skipping one doesn't end the loop. At 60 frames a
    // second, every third one is drawn, after 50 ms.
    if (now - lastDrawn < 40) return
    lastDrawn = now
    // Drops whatever transform the graph left behind, so that clearing covers the whole canvas.
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.clearRect(0, 0, canvas.width, canvas.height)
    context.fillStyle = context.strokeStyle = '#9ecbff'
    for (let index = 0; index < count; index += 1) {
      const x = canvas.width * (0.5 + 0.4 * Math.sin(index + now / 2000))
      // Without the factor 1.7, the circles would all lie on one ellipse. Their centres stay
      // between 10% and 90% of the canvas.
      const y = canvas.height * (0.5 + 0.4 * Math.cos(index * 1.7 + now / 2000))
      context.beginPath()
      context.moveTo(x, y)
      context.lineTo(x + 40, y + 40)
      context.stroke()
      context.beginPath()
      context.arc(x, y, 4, 0, 2 * Math.PI)
      context.fill()
    }
  }
  requestAnimationFrame(onFrame)
}
