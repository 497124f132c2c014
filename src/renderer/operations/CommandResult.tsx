import { classNames } from '../widgets/class-names.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import styles from './CommandResult.module.css'

/** What the last command printed, read out as it comes; one that printed nothing tells how it ended. */
export function CommandResult() {
  const result = useWorkbench((state) => state.commandResult)
  return (
    <div role="status">
      {result && (
        <pre className={classNames('command-preview', styles.preview)}>
          {result.preview || `Exit ${result.exitStatus}`}
        </pre>
      )}
    </div>
  )
}
