import { spawn } from 'node:child_process'

/** The successor starts in this process's last moment, when its locks and windows are gone. */
export function relaunchAtExit(environment: NodeJS.ProcessEnv): void {
  process.once('exit', () => {
    spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
      env: environment,
      stdio: 'inherit',
      detached: true,
    }).unref()
  })
}
