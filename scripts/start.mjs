// npm start: installs and builds what is missing, then runs the app.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { buildWhenStale, installChromium, installPackages, orExplain, root } from './prepare.mjs'

orExplain(() => {
  installPackages()
  installChromium()
  buildWhenStale()
})

const app = spawn(
  process.execPath,
  [join(root, 'dist', 'main', 'main.js'), ...process.argv.slice(2)],
  {
    stdio: 'inherit',
  },
)
// The app ends itself in its own time; this script only waits for it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal))
app.on('exit', (code) => process.exit(code ?? 1))
