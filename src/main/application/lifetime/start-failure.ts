import { spawn } from 'node:child_process'
import { errorMessage } from '../../../shared/values.ts'

/** The app can't start. The message names the folder and the cause, and what to do about it. */
class StartFailure extends Error {}

/** Runs a step without which there is no app, on a folder that the operator may have to mend. */
export function withStartFailure<T>(folder: string, purpose: string, step: () => T): T {
  try {
    return step()
  } catch (error) {
    throw new StartFailure(
      `Orrelin OS can't start: ${purpose} ${folder} can't be written (${errorMessage(error)}). ` +
        'Make the folder writable, or name another one in ORRELIN_OS_USER_DATA.',
    )
  }
}

/** Says why the app ends and ends it. */
export function exitWithStartFailure(error: unknown): never {
  const message = errorMessage(error)
  console.error(`[orrelin-os] ${isFault(error) ? error.stack : message}`)
  if (process.env.ORRELIN_OS_QA_SILENT !== '1') {
    showSystemBox(isFault(error) ? `Orrelin OS can't start: ${message}` : message)
  }
  process.exit(1)
}

/** Errors thrown on purpose are written for the operator; of all others the place matters too. */
function isFault(error: unknown): error is Error {
  return error instanceof Error && (error.name !== 'Error' || 'code' in error)
}

/**
 * An app started from the desktop has no console: the message goes into a box of the system's own,
 * which outlives this process.
 */
export function showSystemBox(message: string): void {
  const box = systemBox(message)
  if (!box) return
  const [program, args] = box
  try {
    const child = spawn(program, args, {
      detached: true,
      stdio: 'ignore',
      env: { ...process.env, ORRELIN_OS_MESSAGE: message },
    })
    child.on('error', () => {})
    child.unref()
  } catch {
    // The console has the message.
  }
}

/** The message is an argument or a variable, never part of a script. */
function systemBox(message: string): [program: string, args: string[]] | null {
  if (process.platform === 'darwin') {
    const script =
      'on run argv\ndisplay alert "Orrelin OS" message (item 1 of argv) as critical\nend'
    return ['/usr/bin/osascript', ['-e', script, message]]
  }
  if (process.platform === 'win32') {
    const script =
      "Add-Type -AssemblyName System.Windows.Forms; [void][System.Windows.Forms.MessageBox]::Show($env:ORRELIN_OS_MESSAGE, 'Orrelin OS', 'OK', 'Error')"
    return ['powershell.exe', ['-NoProfile', '-WindowStyle', 'Hidden', '-Command', script]]
  }
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return null
  return ['zenity', ['--error', '--no-markup', '--title=Orrelin OS', `--text=${message}`]]
}
