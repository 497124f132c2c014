// npm run dev: the app with its page served from sources, so that a saved change shows at once.
import { join } from 'node:path'
import { prepareTools } from './prepare.mjs'
import { root, run, runApp } from './run.mjs'

await prepareTools()
await run(process.execPath, [join(root, 'scripts', 'build.mjs'), '--skip-page'])

const { createServer } = await import('vite')
const server = await createServer({ configFile: join(root, 'vite.config.ts') })
await server.listen()
// The development server would end the process at this signal, before the app has saved what is open.
process.removeAllListeners('SIGTERM')
const exitCode = await runApp({ KELVO_OS_DEV_SERVER_URL: server.resolvedUrls.local[0] })
await server.close()
process.exit(exitCode)
