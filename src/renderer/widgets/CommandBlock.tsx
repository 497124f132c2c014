import styles from './CommandBlock.module.css'
import { CopyContentButton } from './CopyContentButton.tsx'

interface CommandBlockProps {
  command: string
  tooltip?: string
}

/** A command that the operator runs in a terminal. The page never does. */
export function CommandBlock({ command, tooltip = 'Copy command' }: CommandBlockProps) {
  return (
    <div className={styles.command}>
      <code>{command}</code>
      <CopyContentButton tooltip={tooltip} onCopy={() => navigator.clipboard.writeText(command)} />
    </div>
  )
}
