import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

/** An opener that still runs by then has become the program that shows the file. */
const OPENER_TIME_MS = 4_000

/** The exit code of `xdg-open` where it finds no program at all. */
const FOUND_NOTHING = 3
/** How the desktops' own openers, which `xdg-open` starts, say that no program opens such files. */
const NOTHING_REGISTERED = /no application|no apps? (?:is |are )?(?:installed|registered)/i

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

function nothingOpens(target: string): string {
  return /^https?:/.test(target)
    ? 'This computer has no browser set up that opens web addresses.'
    : 'No program on this computer opens files of this kind. Install one, then open it again.'
}

function run(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'], detached: true })
    let complaint = ''
    let exitCode: number | null = 0
    child.stderr.on('data', (chunk) => {
      complaint = (complaint + chunk).slice(-500)
    })
    const settle = () => {
      clearTimeout(timer)
      if (exitCode === 0) return resolve()
      const reason = complaint.trim().split('\n').at(-1)
      const isUnknown = exitCode === FOUND_NOTHING || NOTHING_REGISTERED.test(complaint)
      reject(new Error(reason && !isUnknown ? reason : nothingOpens(args.at(-1)!)))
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
      exitCode = program === 'explorer.exe' ? 0 : code
      if (exitCode === 0) settle()
    })
    // At `exit`, some of the error output may still be unread.
    child.once('close', settle)
  })
}
