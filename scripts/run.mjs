import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

export async function run(command, args, options = {}) {
  const program = spawn(command, args, { cwd: root, stdio: 'inherit', ...options })
  const failure = await once(program, 'exit').then(
    ([status]) => (status === 0 ? null : ''),
    (error) => `: ${error.message}`,
  )
  if (failure !== null) throw new Error(`${[command, ...args].join(' ')} failed${failure}`)
}

/** Runs the built app. It ends itself in its own time: signals are only passed on. */
export function runApp(environment = {}) {
  const app = spawn(
    process.execPath,
    [join(root, 'dist', 'main', 'main.js'), ...process.argv.slice(2)],
    { stdio: 'inherit', env: { ...withoutNpm(process.env), ...environment } },
  )
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal))
  if (process.env.npm_lifecycle_event) onParentEnd(() => app.kill())
  return new Promise((resolve) => app.on('exit', (code) => resolve(code ?? 1)))
}

/**
 * What npm tells its scripts would outrank the operator's own settings for npm in the app's terminals, and
 * keep the managers of Node from changing its version there. Only the folder of global programs counts.
 */
function withoutNpm(environment) {
  const kept = ([name]) => !name.startsWith('npm_') || name === 'npm_config_global_prefix'
  return Object.fromEntries(Object.entries(environment).filter(kept))
}

/** Notices the end of npm: a signal to it gets no further than the shell between it and this script. */
function onParentEnd(react) {
  const parent = process.ppid
  const timer = setInterval(() => {
    if (process.ppid === parent) return
    clearInterval(timer)
    react()
  }, 500)
  timer.unref()
}
