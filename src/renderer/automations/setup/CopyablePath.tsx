import { useMonitorActions, useMonitorState } from '../state/monitor-context.ts'
import styles from './CopyablePath.module.css'

/** The path of the registry's file. A press copies it. */
export function CopyablePath({ path }: { path: string }) {
  const { copyPath } = useMonitorActions()
  const isCopied = useMonitorState((state) => state.copiedKey === 'path')
  return (
    <button
      type="button"
      className={styles.path}
      aria-label={`Copy registry path ${path}`}
      title="Click to copy this path"
      onClick={() => copyPath(path)}
    >
      <code>{path}</code>
      {isCopied && ' copied ✓'}
    </button>
  )
}
