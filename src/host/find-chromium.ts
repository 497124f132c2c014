/*
 * Finds the Chromium-based browser to run. A program named in ORRELIN_OS_CHROMIUM decides alone;
 * otherwise the names on the search path are tried first and the usual install places after them,
 * and the first candidate that passes `isProgram` wins. All that the search knows of the machine
 * comes in through one object, so it can be run for another platform or environment.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join, resolve } from 'node:path'

/**
 * The order is the preference, and it outranks the order of the folders: "chromium" in the last
 * folder of PATH beats "google-chrome" in the first.
 */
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

/**
 * A platform without an entry gets the error without this advice.
 */
const HOW_TO_INSTALL: Partial<Record<NodeJS.Platform, string>> = {
  linux: 'Install it with your package manager, for example "sudo apt install chromium".',
  darwin: 'Install it with "brew install --cask chromium", or install Google Chrome.',
  win32: 'Install it with "winget install Google.Chrome".',
}

interface SearchPlace {
  platform: NodeJS.Platform
  environment: NodeJS.ProcessEnv
  home: string
  isProgram(file: string): boolean
}

const thisMachine = (): SearchPlace => ({
  platform: process.platform,
  environment: process.env,
  home: homedir(),
  isProgram,
})

export function findChromium(place: SearchPlace = thisMachine()): string {
  const chosen = place.environment.ORRELIN_OS_CHROMIUM
  // An empty variable counts as unset. One that is set but wrong throws and doesn't fall back, so
  // the operator never gets another browser unawares.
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

function candidatesFor(name: string, { platform, environment }: SearchPlace): string[] {
  // A name with a slash is a path, taken from the working directory and not looked up in PATH.
  if (/[\\/]/.test(name)) return [resolve(name)]
  // The bare ending serves names that already include ".exe".
  const endings = platform === 'win32' ? ['.exe', ''] : ['']
  // A copied Windows environment is a plain object that tells "Path" from "PATH". Empty parts are
  // dropped, since joining one with a name would point into the working directory.
  const folders = (environment.PATH ?? environment.Path ?? '').split(delimiter).filter(Boolean)
  return folders.flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
}

function installPlaces({ platform, environment, home }: SearchPlace): string[] {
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

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    // Folders usually pass the test for execution too, so the file type is checked as well.
    return statSync(file).isFile()
  } catch {
    return false
  }
}
