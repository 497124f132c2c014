import { type ReactNode, useState } from 'react'
import { Button } from '../widgets/Button.tsx'
import { obstacleTo } from '../workbench/command-obstacle.ts'
import { useWorkbench, useWorkspaceDock } from '../workbench/dock-context.ts'
import styles from './CommandButton.module.css'

interface CommandButtonProps {
  commandId: string
  children: ReactNode
}

/** Some commands take a minute: the button says so, and starts no second run meanwhile. */
export function CommandButton({ commandId, children }: CommandButtonProps) {
  const { runCommand } = useWorkspaceDock()
  const obstacle = useWorkbench(obstacleTo(commandId))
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
  if (obstacle) {
    return (
      <span className={styles.barred}>
        <Button disabled>{children}</Button> {obstacle}
      </span>
    )
  }
  return (
    <Button aria-disabled={isRunning} onClick={() => void run()}>
      {isRunning ? 'Running…' : children}
    </Button>
  )
}
