// Builds the app into a folder of dist/: the main process, the engine's modules, the bridge, the page.
import { cpSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { build as bundle } from 'esbuild'
import { build as buildPage } from 'vite'
import { keepPackages, newestBuild, publishBuild, removeOldBuilds } from './builds.mjs'
import { buildGraphDocuments } from './graph-documents.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
const source = join(root, 'src')

const { values } = parseArgs({
  // For `npm run dev`, whose page comes from the development server.
  options: { 'skip-page': { type: 'boolean', default: false } },
})

await removeOldBuilds(root)
// The build's number is higher than any before, even if the clock was set back.
const build = Math.max(Date.now(), newestBuild(root) + 1)
const out = join(root, 'dist', String(build))

const started = performance.now()
await Promise.all([buildMain(), buildBridge(), values['skip-page'] ? undefined : buildRenderer()])
keepPackages(root, out)
publishBuild(root, build)
console.log(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s`)

async function buildMain() {
  // Engine modules are loaded by file name, by the main process and by its worker alike.
  const engine = join(source, 'main', 'engine')
  const engineModules = readdirSync(engine)
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .map((name) => join(engine, name))
  const workers = readdirSync(join(source, 'main'), { recursive: true })
    .filter((name) => name.endsWith('-worker.ts'))
    .map((name) => join(source, 'main', name))
  // `folder-constellation.ts` also serves scripts outside the app.
  const modules = ['main.ts', 'folder-constellation.ts'].map((name) => join(source, 'main', name))
  await bundle({
    entryPoints: [...modules, ...workers, ...engineModules],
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
  await buildMailScripts()
  await buildGraphClient()
  await buildGraphDocuments(source, join(out, 'main'))
  for (const name of ['starter-core', 'skill-vault']) {
    cpSync(join(source, 'main', name), join(out, 'main', name), { recursive: true })
  }
}

/**
 * The programs that fetch, send and set up mail, which `scripts/mail-….cjs` lead to. Some start for a
 * single key press: one file without modules loads fastest.
 */
async function buildMailScripts() {
  const mail = join(source, 'main', 'engine', 'mail')
  await bundle({
    entryPoints: ['action', 'sync', 'setup'].map((name) => join(mail, `${name}-script.ts`)),
    outdir: join(out, 'main', 'engine', 'mail'),
    outExtension: { '.js': '.cjs' },
    bundle: true,
    format: 'cjs',
    platform: 'node',
    target: 'node20',
    logLevel: 'warning',
  })
}

/** The scripts of graph documents, as text: a `graph-client.js` beside each module that reads it. */
async function buildGraphClient() {
  const client = join(source, 'graph-client')
  await bundle({
    entryPoints: [
      { in: join(client, 'folder.ts'), out: 'graph-client' },
      { in: join(client, 'core.ts'), out: join('engine', 'graph-client') },
    ],
    outdir: join(out, 'main'),
    bundle: true,
    format: 'iife',
    platform: 'browser',
    target: 'chrome120',
    // Names stay: a document shows the stack of what failed in it.
    minifyWhitespace: true,
    minifySyntax: true,
    legalComments: 'none',
    logLevel: 'warning',
  })
}

async function buildBridge() {
  await bundle({
    entryPoints: {
      bridge: join(source, 'main', 'bridge', 'page-script.ts'),
      frame: join(source, 'main', 'bridge', 'frame-script.ts'),
    },
    outdir: out,
    bundle: true,
    format: 'iife',
    platform: 'browser',
    target: 'chrome120',
    logLevel: 'warning',
  })
}

async function buildRenderer() {
  await buildPage({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: join(out, 'renderer'), emptyOutDir: true },
  })
}
