import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { startTestHost, type TestHost } from '../src/host/test-host.ts'
import type { ConstellationModel } from '../src/shared/constellation/model-types.ts'

const scripts = {
  core: join('engine', 'graph-client.js'),
  folder: 'graph-client.js',
}

export interface GraphDocument extends Pick<TestHost, 'page' | 'stop'> {
  frame: Frame
  script: string
  /** Control messages as the page around the graph sends them. */
  control(message: object): Promise<void>
  /** When each frame was drawn, in milliseconds since the document started. */
  drawnFrames(): Promise<number[]>
}

declare global {
  var drawn: number[]
  /** What the renderer called back. */
  var calls: unknown[]
}

/** The built renderer on a bare document, in a frame without an origin as in the app. */
export async function openGraphDocument(
  variant: keyof typeof scripts,
  model: ConstellationModel,
): Promise<GraphDocument> {
  const script = readFileSync(
    join(import.meta.dirname, '..', 'dist', 'main', scripts[variant]),
    'utf8',
  )
  const host = await startTestHost({
    schemes: {
      private: () => ({
        status: 200,
        headers: { 'Content-Type': 'text/html; charset=utf-8' },
        body: documentOf(script, model),
      }),
    },
  })
  await host.page.setViewportSize({ width: 1280, height: 800 })
  await host.page.evaluate(() => {
    const frame = document.createElement('iframe')
    frame.sandbox.add('allow-scripts')
    frame.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0'
    frame.src = 'https://private.localhost/graph.html'
    document.body.replaceChildren(frame)
    return new Promise((resolve) => frame.addEventListener('load', resolve))
  })
  const frame = host.page.frames().find((frame) => frame !== host.page.mainFrame())!
  await frame.waitForFunction(() => drawn.length > 0)
  return {
    page: host.page,
    stop: host.stop,
    frame,
    script,
    control: (message) =>
      host.page.evaluate(
        (message) => frames[0]!.postMessage({ source: 'kelvo-os-control', ...message }, '*'),
        message,
      ),
    drawnFrames: () => frame.evaluate(() => drawn),
  }
}

function documentOf(script: string, model: ConstellationModel): string {
  return `<!doctype html>
    <body style="margin: 0; background: #000; overflow: hidden">
    <canvas style="position: fixed; width: 100%; height: 100%"></canvas>
    <script>${script}</script>
    <script>
      drawn = []
      calls = []
      // Each frame begins by setting the transform of the canvas.
      const setTransform = CanvasRenderingContext2D.prototype.setTransform
      CanvasRenderingContext2D.prototype.setTransform = function (...matrix) {
        drawn.push(performance.now())
        setTransform.apply(this, matrix)
      }
      graph = KelvoGraph.mount(document.querySelector('canvas'), ${JSON.stringify(model)}, {
        onNodeClick: (node) => calls.push('click ' + node.id),
        onNodeHover: (node) => calls.push('hover ' + (node && node.id)),
        onBackgroundClick: () => calls.push('background'),
      })
    </script>`
}
