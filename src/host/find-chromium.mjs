// Plain JavaScript: the commands of a fresh checkout run it too, before anything is installed.
import { createHash } from 'node:crypto'
import { accessSync, closeSync, constants, existsSync, openSync, readSync, statSync } from 'node:fs'
import { homedir, userInfo } from 'node:os'
import { delimiter, join, resolve } from 'node:path'

const NAMES_ON_PATH = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'vivaldi-stable',
]

const MAC_APPLICATIONS = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'Brave Browser.app/Contents/MacOS/Brave Browser',
  'Vivaldi.app/Contents/MacOS/Vivaldi',
]

const WINDOWS_PROGRAMS = [
  'Google/Chrome/Application/chrome.exe',
  'Chromium/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
]

/** @type {Partial<Record<NodeJS.Platform, string>>} */
const HOW_TO_INSTALL = {
  linux:
    'Install Google Chrome from google.com/chrome, or Chromium: on Debian with "sudo apt install chromium", on Ubuntu with "sudo snap install chromium".',
  darwin: 'Install it with "brew install --cask chromium", or install Google Chrome.',
  win32: 'Install it with "winget install Google.Chrome".',
}

/**
 * @typedef {object} SearchPlace
 * @property {NodeJS.Platform} platform
 * @property {NodeJS.ProcessEnv} environment
 * @property {string} home
 * @property {(file: string) => boolean} isProgram
 */

/** @returns {SearchPlace} */
const thisMachine = () => ({
  platform: process.platform,
  environment: process.env,
  home: homedir(),
  isProgram,
})

/**
 * The path of the Chromium that draws the app. The error tells the operator how to get one.
 * @param {Partial<SearchPlace>} differences
 */
export function findChromium(differences = {}) {
  const place = { ...thisMachine(), ...differences }
  const chosen = place.environment.ORRELIN_OS_CHROMIUM
  if (chosen) {
    const found = candidatesFor(chosen, place).find(place.isProgram)
    if (found) return found
    throw new Error(`ORRELIN_OS_CHROMIUM names no program that can be run: ${chosen}`)
  }
  const found = [
    ...NAMES_ON_PATH.flatMap((name) => candidatesFor(name, place)),
    ...installPlaces(place),
  ].find(place.isProgram)
  if (found) return found
  throw new Error(
    `No Chromium, Chrome, Edge or Brave was found on this machine. ${HOW_TO_INSTALL[place.platform] ?? ''} ` +
      'If it stands in an unusual place, name the program in ORRELIN_OS_CHROMIUM.',
  )
}

/**
 * The folder of Chromium's profile for this user-data folder. A snap may write to no hidden folder of
 * the home, only to its own.
 * @param {string} program
 * @param {string} userDataFolder
 */
export function chromiumProfile(program, userDataFolder, home = userInfo().homedir) {
  const snap = snapBehind(program)
  if (!snap) return join(userDataFolder, 'chromium')
  const name = createHash('sha256').update(userDataFolder).digest('hex').slice(0, 16)
  return join(home, 'snap', snap, 'common', `profile-${name}`)
}

/**
 * @param {string} name
 * @param {SearchPlace} place
 */
function candidatesFor(name, { platform, environment }) {
  if (/[\\/]/.test(name)) return [resolve(name)]
  const endings = platform === 'win32' ? ['.exe', ''] : ['']
  const folders = (environment.PATH ?? environment.Path ?? '').split(delimiter).filter(Boolean)
  return folders.flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
}

/** @param {SearchPlace} place */
function installPlaces({ platform, environment, home }) {
  if (platform === 'darwin')
    return ['/Applications', join(home, 'Applications')].flatMap((folder) =>
      MAC_APPLICATIONS.map((application) => join(folder, application)),
    )
  if (platform === 'win32')
    return [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => WINDOWS_PROGRAMS.map((program) => join(folder, program)))
  return ['/opt/google/chrome/chrome', '/usr/lib/chromium/chromium', '/snap/bin/chromium']
}

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    if (!statSync(file).isFile()) return false
    const snap = snapBehind(file)
    // Ubuntu's package brings its script also to where no snap can be installed.
    return !snap || existsSync(`/snap/bin/${snap}`)
  } catch {
    return false
  }
}

/**
 * The name of the snap that a program is, or that it only starts, as Ubuntu's `chromium-browser` does.
 * @param {string} program
 */
function snapBehind(program) {
  return /\/snap\/bin\/([\w-]+)/.exec(`${program}\n${startOfScript(program)}`)?.[1]
}

/** @param {string} file */
function startOfScript(file) {
  const start = Buffer.alloc(1000)
  const descriptor = openSync(file, 'r')
  try {
    const text = start.toString('latin1', 0, readSync(descriptor, start))
    return text.startsWith('#!') ? text : ''
  } finally {
    closeSync(descriptor)
  }
}
