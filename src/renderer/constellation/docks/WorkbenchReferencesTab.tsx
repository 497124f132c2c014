import { lastPathSegment } from '../../../shared/constellation/paths.ts'
import type { FileEntry } from '../../../shared/files/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { ErrorNote } from '../../widgets/Note.tsx'
import { Spinner } from '../../widgets/Spinner.tsx'
import { useShownPath } from '../../workbench/shown-path.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { useConstellation } from '../constellation-context.ts'
import { referencesKey } from './dock-actions.ts'
import type { DockPosition } from './dock-tabs.ts'
import { useEntryActions } from './use-entry-actions.ts'
import styles from './WorkbenchReferencesTab.module.css'

interface WorkbenchReferencesTabProps {
  target: FileEntry
  position: DockPosition
}

/** Where the Core's documents speak of a file or folder. */
export function WorkbenchReferencesTab({ target, position }: WorkbenchReferencesTabProps) {
  const place = useShownPath()(target)
  const { attempt } = useConstellation()
  const { onOpenFile } = useEntryActions(position)
  const search = useRequest(referencesKey(target.path), () => kelvoOS.searchReferences(target.path))
  const { value: result, error } = search
  const open = (path: string) => void attempt(onOpenFile({ path, name: lastPathSegment(path) }), '')

  return (
    <section aria-label={`References to ${target.name}`} className={styles.references}>
      <header>
        <h2>{target.name}</h2>
        {place !== target.name && <p>{place}</p>}
      </header>
      {error && <ErrorNote message={error.message} />}
      {!result && !error && <Spinner label="Scanning reference surfaces..." />}
      {result && (
        <p className={styles.summary}>
          {result.rows.length}
          {result.isCut && '+'} references{result.surfaces.length > 0 && ' · '}
          {result.surfaces.join(' · ')}
        </p>
      )}
      {result?.rows.map(({ path, rel, line, surface, preview, match }) => (
        <button
          key={`${path}:${line}`}
          type="button"
          className={styles.row}
          onClick={() => open(path)}
        >
          <span>{surface}</span>
          <strong>
            {rel}:{line}
          </strong>
          <code>{preview || match}</code>
        </button>
      ))}
      {result?.rows.length === 0 && <p>No references found in the scanned surfaces.</p>}
    </section>
  )
}
