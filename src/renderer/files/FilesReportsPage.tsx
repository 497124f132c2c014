import { useState } from 'react'
import { ROOT_FILES_LISTED } from '../../shared/files/limits.ts'
import { kelvoOS } from '../bridge.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import { Tabs } from '../widgets/Tabs.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'
import { useRequest } from '../workbench/use-request.ts'
import { FileEntryActions } from './FileEntryActions.tsx'
import styles from './FilesReportsPage.module.css'

const FILES_REPORTS_AREAS = [
  'orrelin-mind',
  'clients',
  'agents',
  'scripts',
  'skills',
  'security',
] as const

type Area = (typeof FILES_REPORTS_AREAS)[number]

const AREA_TABS = FILES_REPORTS_AREAS.map((area) => ({ id: area, label: area }))

export function FilesReportsPage() {
  const [area, setArea] = useState<Area>('orrelin-mind')
  const request = useRequest(['files', area], () => kelvoOS.browseFiles(area))
  const { value: files, error, isLoading } = request
  const hasSnapshot = useWorkbench(({ snapshot }) => snapshot !== null)
  if (!hasSnapshot) return null

  return (
    <Page className="stack files-page">
      <TitledPanel title="Files & Reports">
        <Tabs label="Areas" tabs={AREA_TABS} selected={area} onSelect={setArea}>
          {error && <ErrorNote message={`These files can't be listed: ${error.message}`} />}
          {isLoading && <Spinner label="Looking for files…" />}
          {files?.length === 0 && !error && (
            <p className={styles.none}>No files found in this scoped workspace area.</p>
          )}
          <ul>
            {files?.map((file) => (
              <FileEntryActions key={file.path} file={file} />
            ))}
          </ul>
          {files?.length === ROOT_FILES_LISTED && (
            <p className={styles.none}>These are the {files.length} newest files of this area.</p>
          )}
        </Tabs>
      </TitledPanel>
    </Page>
  )
}
