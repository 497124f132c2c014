import { type ReactNode, useState } from 'react'
import { Button } from '../widgets/Button.tsx'

interface CommandButtonProps {
  commandId: string
  runCommand: (commandId: string) => Promise<void>
  children: ReactNode
}

/** Some commands take a minute: the button says so, and starts no second run meanwhile. */
export function CommandButton({ commandId, runCommand, children }: CommandButtonProps) {
  const [isRunning, setRunning] = useState(false)
  async function run(): Promise<void> {
    setRunning(true)
    try {
      await runCommand(commandId)
    } finally {
      setRunning(false)
    }
  }
  return (
    <Button disabled={isRunning} onClick={() => void run()}>
      {isRunning ? 'Running…' : children}
    </Button>
  )
}
