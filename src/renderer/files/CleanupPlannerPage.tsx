import type { MappedFolder } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import { TitledItemList } from '../widgets/TitledItemList.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'
import { useRequest } from '../workbench/use-request.ts'
import styles from './CleanupPlannerPage.module.css'

const SHOWN_GROUPS = 18
const SHOWN_FOLDERS = 10

export function CleanupPlannerPage() {
  const planner = useRequest('cleanup-planner', kelvoOS.getCleanupPlanner)
  const { value: plan, error, isLoading, refresh } = planner
  const hasSnapshot = useWorkbench(({ snapshot }) => snapshot !== null)
  if (!hasSnapshot) return null

  return (
    <Page
      className="cleanup-page"
      title="Cleanup Planner"
      lead="Dry-run recommendations from the workspace map and cleanup audit. No destructive actions are exposed."
      actions={
        <Button look="primary" onClick={refresh}>
          Refresh
        </Button>
      }
    >
      {error && <ErrorNote message={error.message} />}
      {isLoading && <Spinner label="Loading planner..." />}
      {plan && (
        <div className={classNames('cleanup-grid', styles.grid)}>
          <TitledPanel title="Mapped Folders" className="wide">
            <MappedFolders folders={plan.mappedFolders} />
          </TitledPanel>
          <TextPanel
            title="Unmapped Top-Level Areas"
            texts={plan.unmappedTopLevel}
            empty="No unmapped areas listed."
          />
          <TextPanel
            title="Stale / Duplicate-Looking"
            texts={plan.staleAreas}
            empty="No stale areas listed."
          />
          <TextPanel
            title="Future Moves"
            texts={plan.proposedMoves}
            empty="No proposed moves listed."
          />
          <TextPanel
            title="Reference Surfaces"
            texts={plan.referenceSurfaces}
            empty="No reference surfaces listed."
          />
        </div>
      )}
    </Page>
  )
}

function MappedFolders({ folders }: { folders: readonly MappedFolder[] }) {
  const groups = groupMappedFolders(folders)
  if (groups.length === 0) {
    return <p className={styles.none}>The workspace map names no folders yet.</p>
  }
  return (
    <ul className={styles.groups}>
      {groups.slice(0, SHOWN_GROUPS).map(([title, rels]) => (
        <li key={title}>
          <strong>{title}</strong>
          {rels.slice(0, SHOWN_FOLDERS).map((rel) => (
            <span key={rel}>{rel}</span>
          ))}
          {rels.length > SHOWN_FOLDERS && <span>and {rels.length - SHOWN_FOLDERS} more</span>}
        </li>
      ))}
      {groups.length > SHOWN_GROUPS && <li>and {groups.length - SHOWN_GROUPS} more groups</li>}
    </ul>
  )
}

function groupMappedFolders(folders: readonly MappedFolder[]): [title: string, rels: string[]][] {
  const groups = new Map<string, string[]>()
  for (const { nodeLabel, nodeId, rel } of folders) {
    const title = `${nodeLabel} (${nodeId})`
    groups.set(title, [...(groups.get(title) ?? []), rel])
  }
  return [...groups]
}

function TextPanel(props: { title: string; texts: readonly string[]; empty: string }) {
  return (
    <TitledPanel title={props.title}>
      <TitledItemList items={props.texts.map((title) => ({ title }))} empty={props.empty} />
    </TitledPanel>
  )
}
