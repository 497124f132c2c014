// Brings a fresh checkout to where the app can run: packages, Chromium, build. Node alone runs this.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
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
  'vivaldi-stable',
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

/** Only where no password would be asked for. Answers whether it could. */
function installSystemPackages(packages, purpose) {
  const asRoot = process.getuid?.() === 0
  const passwordless =
    asRoot ||
    (onPath('sudo') && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0)
  if (!onPath('apt-get') || !passwordless) return false
  console.log(`Installing ${packages.join(', ')} (${purpose}) …`)
  const aptGet = (...args) => {
    const [command, ...rest] = asRoot ? ['apt-get', ...args] : ['sudo', '-n', 'apt-get', ...args]
    run(command, rest, { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
  }
  aptGet('update', '-qq')
  aptGet('install', '-y', '-qq', '--no-install-recommends', ...packages)
  return true
}

/** Compares versions, not times: an install that adds a package touches both files. */
function hasWantedPackages() {
  const versions = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
  try {
    const installed = versions('node_modules/.package-lock.json')
    return Object.entries(versions('package-lock.json')).every(
      ([path, { version, optional }]) =>
        path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

export function installPackages() {
  if (hasWantedPackages()) return
  // Linux gets no prebuilt pseudo-terminal: it is compiled during the install.
  const tools = ['make', 'g++', 'python3']
  if (
    process.platform === 'linux' &&
    !tools.every((tool) => onPath(tool)) &&
    !installSystemPackages(tools, 'a compiler for the terminals')
  ) {
    throw new Error(`Orrelin OS compiles its terminals. Please install: ${tools.join(', ')}`)
  }
  console.log('Installing packages …')
  run(
    process.platform === 'win32' ? 'npm.cmd' : 'npm',
    ['ci', '--include=dev', '--no-audit', '--no-fund'],
    {
      shell: process.platform === 'win32',
    },
  )
}

/** Only helps where it can: the app itself looks in more places, and says what to install. */
export function installChromium() {
  if (process.platform !== 'linux' || process.env.ORRELIN_OS_CHROMIUM) return
  if (!onPath(...CHROMIUM_NAMES)) installSystemPackages(['chromium'], 'a browser for the windows')
}

/** What Debian's browser lacks to draw emoji and the signs that agents print, and where it lies. */
const FONTS = {
  'fonts-noto-color-emoji': 'noto/NotoColorEmoji.ttf',
  'fonts-symbola': 'ancient-scripts/Symbola_hint.ttf',
}

/** The app runs without them too; its sessions then end with it, and some signs show as boxes. */
function installExtras() {
  if (process.platform === 'win32') return
  const isThere = (font) => existsSync(join('/usr/share/fonts/truetype', font))
  const lacksTmux = !onPath('tmux')
  const missing = [
    ...(lacksTmux ? ['tmux'] : []),
    ...Object.keys(FONTS).filter((name) => onPath('apt-get') && !isThere(FONTS[name])),
  ]
  if (missing.length === 0) return
  try {
    if (wasTriedToday()) return
    if (installSystemPackages(missing, 'for emoji, and sessions that outlive the app')) return
  } catch {
    // No network, say, or a checkout that belongs to someone else.
  }
  if (lacksTmux) console.log('Sessions can outlive the app once tmux 3.2 or newer is installed.')
}

/** Without a network the attempt alone would hold up each start. */
function wasTriedToday() {
  const mark = join(root, 'node_modules', '.extras-tried')
  if (existsSync(mark) && Date.now() - statSync(mark).mtimeMs < 86_400_000) return true
  writeFileSync(mark, '')
  return false
}

function buildWhenStale() {
  const built = join(root, 'dist', 'complete')
  const sources = ['src', 'scripts', 'package.json', 'package-lock.json', 'vite.config.ts']
  const isFresh = (name) => newest(join(root, name)) <= statSync(built).mtimeMs
  if (existsSync(built) && sources.every(isFresh)) return
  run(process.execPath, [join(root, 'scripts', 'build.mjs')])
}

function newest(path) {
  const status = statSync(path)
  if (!status.isDirectory()) return status.mtimeMs
  return Math.max(status.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/** What every command that needs the built app begins with. */
export function prepareApp() {
  orExplain(() => {
    installPackages()
    installChromium()
    installExtras()
    buildWhenStale()
  })
}

/** Runs the built app. It ends itself in its own time: signals are only passed on. */
export function runApp(environment = {}) {
  const app = spawn(
    process.execPath,
    [join(root, 'dist', 'main', 'main.js'), ...process.argv.slice(2)],
    { stdio: 'inherit', env: { ...process.env, ...environment } },
  )
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal))
  if (process.env.npm_lifecycle_event) onParentEnd(() => app.kill())
  return new Promise((resolve) => app.on('exit', (code) => resolve(code ?? 1)))
}

/** A signal to npm itself gets no further than the shell between it and this script. */
function onParentEnd(react) {
  const parent = process.ppid
  const timer = setInterval(() => {
    if (process.ppid === parent) return
    clearInterval(timer)
    react()
  }, 500)
  timer.unref()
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
