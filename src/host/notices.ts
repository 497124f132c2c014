import { spawn } from 'node:child_process'
import type { Socket } from 'node:net'
import type { NoticeOptions } from './api.ts'

/** Texts reach the scripts as arguments or variables, never as a part of their code. */
const MAC_SCRIPT = `on run argv
display notification (item 2 of argv) with title (item 1 of argv)
end run`

const WINDOWS_SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$icon = New-Object System.Windows.Forms.NotifyIcon
$icon.Icon = [System.Drawing.SystemIcons]::Information
$icon.Visible = $true
$script:open = $true
$icon.add_BalloonTipClicked({ [Console]::Out.WriteLine('default'); $script:open = $false })
$icon.add_BalloonTipClosed({ $script:open = $false })
$icon.ShowBalloonTip(10000, $env:NOTICE_TITLE, $env:NOTICE_BODY, 'Info')
$until = (Get-Date).AddSeconds(20)
while ($script:open -and (Get-Date) -lt $until) {
  [System.Windows.Forms.Application]::DoEvents()
  Start-Sleep -Milliseconds 100
}
$icon.Dispose()`

/** Shows a notice where the desktop can. On macOS, clicks on it aren't reported. */
export function showNotice({ title, body, onClick }: NoticeOptions, appName: string): void {
  if (process.platform === 'darwin') run('osascript', ['-e', MAC_SCRIPT, title, body], onClick)
  else if (process.platform === 'win32')
    run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_SCRIPT], onClick, {
      NOTICE_TITLE: title,
      NOTICE_BODY: body,
    })
  else {
    const texts = [`--app-name=${appName}`, '--', title, body]
    run('notify-send', ['--action=default=Open', '--wait', ...texts], onClick, {}, () =>
      // Releases before 0.8 know no actions.
      run('notify-send', texts),
    )
  }
}

function run(
  program: string,
  args: string[],
  onClick?: () => void,
  variables: Record<string, string> = {},
  onRefused?: () => void,
) {
  const child = spawn(program, args, {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: { ...process.env, ...variables },
  })
  // The notice's program waits for a click, but not beyond the app's end.
  // If it could not start, it has no process id, and `kill` would end this process's own group.
  const end = () => child.pid && child.kill()
  process.once('exit', end)
  child.unref()
  ;(child.stdout as Socket).unref()
  child.on('error', () => process.off('exit', end))
  child.on('exit', (code) => {
    process.off('exit', end)
    if (code) onRefused?.()
  })
  child.stdout.on('data', (chunk: Buffer) => {
    if (chunk.toString().trim() === 'default') onClick?.()
  })
}
