import { useEffect, useState } from 'react'
import type { RootFileEntry } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import { Tabs } from '../widgets/Tabs.tsx'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import { FileEntryActions } from './FileEntryActions.tsx'
import styles from './FilesReportsPage.module.css'
import { Page } from './Page.tsx'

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
  const [files, setFiles] = useState<RootFileEntry[] | null>(null)

  useEffect(() => {
    let current = true
    setFiles(null)
    kelvoOS
      .browseFiles(area)
      .catch(() => [])
      .then((list) => current && setFiles(list))
    return () => {
      current = false
    }
  }, [area])

  return (
    <Page className="stack files-page">
      <TitledPanel title="Files & Reports">
        <Tabs label="Areas" tabs={AREA_TABS} selected={area} onSelect={setArea}>
          {files?.length === 0 && (
            <p className={styles.none}>No files found in this scoped workspace area.</p>
          )}
          <ul>
            {files?.map((file) => (
              <FileEntryActions key={file.path} file={file} />
            ))}
          </ul>
        </Tabs>
      </TitledPanel>
    </Page>
  )
}
