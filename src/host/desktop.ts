import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

/** An opener that still runs by then has become the program that shows the file. */
const OPENER_TIME_MS = 4_000

/** Programs are started without a shell: a path or an address is never read as a command. */
export async function openPath(target: string): Promise<void> {
  const file = resolve(target)
  if (!existsSync(file)) throw new Error(`There is nothing at ${file}`)
  await runOpener(file)
}

export async function openUrl(target: string): Promise<void> {
  if (!URL.canParse(target)) throw new Error(`Not a web address: ${target}`)
  await runOpener(new URL(target).href)
}

export async function revealPath(target: string): Promise<void> {
  const file = resolve(target)
  if (!existsSync(file)) throw new Error(`There is nothing at ${file}`)
  if (process.platform === 'darwin') return run('open', ['-R', file])
  if (process.platform === 'win32') return run('explorer.exe', [`/select,${file}`])
  try {
    await run('dbus-send', [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      // A comma would start the next item of the list.
      `array:string:${pathToFileURL(file).href.replaceAll(',', '%2C')}`,
      'string:',
    ])
  } catch {
    // Not every file manager can mark a file; all can show its folder.
    await runOpener(dirname(file))
  }
}

/** Fails where there is no trash, as on some drives. Then the item stays. */
export async function trashItem(target: string): Promise<void> {
  // Rarely needed, and slow to load.
  const { default: trash } = await import('trash')
  await trash(resolve(target), { glob: false })
}

function runOpener(target: string): Promise<void> {
  if (process.platform === 'darwin') return run('open', [target])
  if (process.platform === 'win32') return run('explorer.exe', [target])
  return run('xdg-open', [target])
}

function run(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'], detached: true })
    let complaint = ''
    let hasFailed = false
    child.stderr.on('data', (chunk) => {
      complaint = (complaint + chunk).slice(-500)
    })
    const settle = () => {
      clearTimeout(timer)
      const reason = complaint.trim().split('\n').at(-1)
      if (hasFailed) reject(new Error(reason || `"${program}" found nothing to open this with.`))
      else resolve()
    }
    const timer = setTimeout(() => {
      child.stderr.destroy()
      child.unref()
      settle()
    }, OPENER_TIME_MS)
    child.once('error', (error: NodeJS.ErrnoException) => {
      clearTimeout(timer)
      const reason = error.code === 'ENOENT' ? 'it is not installed' : error.message
      reject(new Error(`This desktop opens files with "${program}", but ${reason}.`))
    })
    child.once('exit', (code) => {
      // Windows' explorer answers 1 when all went well.
      hasFailed = code !== 0 && program !== 'explorer.exe'
      if (!hasFailed) settle()
    })
    // Only then all of its complaint has been read.
    child.once('close', settle)
  })
}
