import { type ReactNode, useState } from 'react'
import { Button } from '../widgets/Button.tsx'
import { useWorkspaceDock } from '../workbench/dock-context.ts'

interface CommandButtonProps {
  commandId: string
  children: ReactNode
}

/** Some commands take a minute: the button says so, and starts no second run meanwhile. */
export function CommandButton({ commandId, children }: CommandButtonProps) {
  const { runCommand } = useWorkspaceDock()
  const [isRunning, setRunning] = useState(false)
  async function run(): Promise<void> {
    if (isRunning) return
    setRunning(true)
    try {
      await runCommand(commandId)
    } finally {
      setRunning(false)
    }
  }
  return (
    <Button aria-disabled={isRunning} onClick={() => void run()}>
      {isRunning ? 'Running…' : children}
    </Button>
  )
}
