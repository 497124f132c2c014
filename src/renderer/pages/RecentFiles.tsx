import { useEffect, useState } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import { formatRelativeAge } from '../widgets/formatters.ts'
import { TitledPanel } from '../widgets/TitledPanel.tsx'
import styles from './HomeLists.module.css'

const SEARCH_DEPTH = 2
const SHOWN_FILES = 10

interface RecentFilesProps {
  root: string | null
  visible: boolean
  onOpen: (entry: FileEntry) => void
}

export function RecentFiles({ root, visible, onOpen }: RecentFilesProps) {
  const [files, setFiles] = useState<FileEntry[]>([])

  useEffect(() => {
    if (!root || !visible) return
    let current = true
    const refresh = () =>
      kelvoOS
        .browseWorkspace(root, SEARCH_DEPTH)
        .then((entries) => current && setFiles(newestFiles(entries, root)))
        .catch(() => current && setFiles([]))
    void refresh()
    const unsubscribe = kelvoOS.onWorkspaceFilesChanged(refresh)
    return () => {
      current = false
      unsubscribe()
    }
  }, [root, visible])

  return (
    <TitledPanel title="Recent files">
      {files.length === 0 && (
        <p className={styles.empty}>Files you or your agents change show up here.</p>
      )}
      <ul className={styles.rows}>
        {files.map((file) => (
          <li key={file.path}>
            <button type="button" title={file.path} onClick={() => onOpen(file)}>
              <strong>{file.name}</strong>
              <small>{formatRelativeAge(file.updatedMs)}</small>
            </button>
          </li>
        ))}
      </ul>
    </TitledPanel>
  )
}

function newestFiles(entries: readonly FileEntry[], root: string): FileEntry[] {
  // What the app itself keeps in hidden folders changes all the time.
  const isHidden = ({ path }: FileEntry) => /[\\/]\./.test(path.slice(root.length))
  return entries
    .filter((entry) => entry.type === 'file' && !isHidden(entry))
    .sort((a, b) => b.updatedMs - a.updatedMs)
    .slice(0, SHOWN_FILES)
}
