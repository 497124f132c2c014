// Brings a fresh checkout to where the app can run: packages, Chromium, build. Node alone runs this.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const CHROMIUM_NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'brave-browser',
]

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (error || status !== 0) {
    throw new Error(`${[command, ...args].join(' ')} failed${error ? `: ${error.message}` : ''}`)
  }
}

function onPath(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.some((name) => folders.some((folder) => existsSync(join(folder, name))))
}

/** Only where no password would be asked for; otherwise the operator is told what to install. */
function installSystemPackages(packages, purpose) {
  const asRoot = process.getuid?.() === 0
  const passwordless =
    asRoot ||
    (onPath('sudo') && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0)
  if (process.platform === 'linux' && onPath('apt-get') && passwordless) {
    console.log(`Installing ${packages.join(', ')} (${purpose}) …`)
    const aptGet = (...args) => {
      const [command, ...rest] = asRoot ? ['apt-get', ...args] : ['sudo', '-n', 'apt-get', ...args]
      run(command, rest, { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    }
    aptGet('update', '-qq')
    aptGet('install', '-y', '-qq', '--no-install-recommends', ...packages)
    return
  }
  throw new Error(`Orrelin OS needs ${purpose}. Please install: ${packages.join(', ')}`)
}

export function installPackages() {
  const installed = join(root, 'node_modules', '.package-lock.json')
  const wanted = join(root, 'package-lock.json')
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return
  // Linux gets no prebuilt pseudo-terminal: it is compiled during the install.
  if (process.platform === 'linux' && !(onPath('make') && onPath('g++') && onPath('python3'))) {
    installSystemPackages(['make', 'g++', 'python3'], 'a compiler for its terminals')
  }
  console.log('Installing packages …')
  run(process.platform === 'win32' ? 'npm.cmd' : 'npm', ['ci', '--no-audit', '--no-fund'], {
    shell: process.platform === 'win32',
  })
}

/** The app itself looks in more places and says what to do; this only helps where it can. */
export function installChromium() {
  if (process.platform !== 'linux' || process.env.ORRELIN_OS_CHROMIUM) return
  if (!onPath(...CHROMIUM_NAMES)) installSystemPackages(['chromium'], 'a Chromium browser')
}

export function buildWhenStale() {
  const built = join(root, 'dist', 'main', 'main.js')
  const sources = ['src', 'scripts', 'package.json', 'vite.config.ts'].map((name) =>
    join(root, name),
  )
  if (existsSync(built) && sources.every((source) => newest(source) <= statSync(built).mtimeMs)) {
    return
  }
  run(process.execPath, [join(root, 'scripts', 'build.mjs')])
}

function newest(path) {
  const status = statSync(path)
  if (!status.isDirectory()) return status.mtimeMs
  return Math.max(status.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/** Ends the calling script with the reason alone: a stack trace helps no operator. */
export function orExplain(work) {
  try {
    work()
  } catch (error) {
    console.error(`\n${error.message}`)
    process.exit(1)
  }
}
