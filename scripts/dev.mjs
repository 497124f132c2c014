// npm run dev: the app with its page served from sources, so that a saved change shows at once.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { installChromium, installPackages, orExplain, root, run } from './prepare.mjs'

orExplain(() => {
  installPackages()
  installChromium()
  run(process.execPath, [join(root, 'scripts', 'build.mjs'), '--skip-page'])
})

const { createServer } = await import('vite')
const server = await createServer({ root, configFile: join(root, 'vite.config.ts') })
await server.listen()

const app = spawn(
  process.execPath,
  [join(root, 'dist', 'main', 'main.js'), ...process.argv.slice(2)],
  {
    stdio: 'inherit',
    env: { ...process.env, KELVO_OS_DEV_SERVER_URL: server.resolvedUrls.local[0] },
  },
)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal))
app.on('exit', async (code) => {
  await server.close()
  process.exit(code ?? 1)
})
