import styles from './CommandBlock.module.css'
import { CopyContentButton } from './CopyContentButton.tsx'

/** A command that the operator runs in a terminal. The page never does. */
export function CommandBlock({ command }: { command: string }) {
  return (
    <div className={styles.command}>
      <code>{command}</code>
      <CopyContentButton
        tooltip="Copy command"
        onCopy={() => navigator.clipboard.writeText(command)}
      />
    </div>
  )
}
