// Builds the app into dist/: the main process, the engine's modules, the bridge and the page.
import { cpSync, existsSync, readdirSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { build as bundle } from 'esbuild'
import { build as buildPage } from 'vite'

const root = fileURLToPath(new URL('..', import.meta.url))
const source = join(root, 'src')

const { values } = parseArgs({
  options: {
    out: { type: 'string', default: join(root, 'dist') },
    // The page comes from the development server then.
    'skip-page': { type: 'boolean', default: false },
  },
})
const out = resolve(values.out)

const started = performance.now()
await Promise.all([buildMain(), buildBridge(), values['skip-page'] ? undefined : buildRenderer()])
console.log(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s`)

async function buildMain() {
  rmSync(join(out, 'main'), { recursive: true, force: true })
  // Engine modules are loaded by file name, by the main process and by its worker alike.
  const engine = join(source, 'main', 'engine')
  const engineModules = (existsSync(engine) ? readdirSync(engine) : [])
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .map((name) => join(engine, name))
  const worker = join(source, 'main', 'snapshot-worker.ts')
  await bundle({
    entryPoints: [
      join(source, 'main', 'main.ts'),
      ...(existsSync(worker) ? [worker] : []),
      ...engineModules,
    ],
    outdir: join(out, 'main'),
    outbase: join(source, 'main'),
    chunkNames: 'chunks/[name]-[hash]',
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    packages: 'external',
    sourcemap: true,
    logLevel: 'warning',
  })
  const seed = join(source, 'main', 'starter-core')
  if (existsSync(seed)) cpSync(seed, join(out, 'main', 'starter-core'), { recursive: true })
}

async function buildBridge() {
  await bundle({
    entryPoints: [join(source, 'main', 'bridge', 'page-script.ts')],
    outfile: join(out, 'bridge.js'),
    bundle: true,
    format: 'iife',
    platform: 'browser',
    target: 'chrome120',
    logLevel: 'warning',
  })
}

async function buildRenderer() {
  await buildPage({
    root,
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: join(out, 'renderer'), emptyOutDir: true },
  })
}
