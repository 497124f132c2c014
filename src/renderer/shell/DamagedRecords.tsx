import { useEffect, useState } from 'react'
import {
  isConversation,
  isUnsavedEdit,
  UNSAVED_EDIT_PREFIX,
} from '../../shared/page-state/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { kelvoOS } from '../bridge.ts'
import { classNames } from '../widgets/class-names.ts'
import { copyTextToClipboard } from '../widgets/copy-text.ts'
import { lastPathSegments, parentFolderPath } from '../widgets/paths.ts'
import { useRequest } from '../workbench/use-request.ts'
import styles from './WorkbenchWindow.module.css'

/** What the app kept for the operator and can't read any more: without a word it would seem lost. */
export function DamagedRecords() {
  const { value: records = [], refresh } = useRequest('damaged-records', kelvoOS.listDamagedRecords)
  const [dismissed, setDismissed] = useState<readonly string[]>([])
  useEffect(() => kelvoOS.onRecordDamaged(() => void refresh()), [refresh])
  const shown = records.filter(({ file }) => !dismissed.includes(file))
  const files = shown.map(({ file }) => file)
  if (!files[0]) return null
  const names = [...new Set(shown.map(({ key }) => nameRecord(key)))]
  return (
    <div role="alert" className={classNames(styles.banner, styles.warning)}>
      <span>
        <strong>Orrelin OS can’t read {new Intl.ListFormat('en').format(names)}.</strong>{' '}
        {files.length === 1 ? (
          <>
            The damaged file is kept as <code>{visibleSigns(files[0])}</code>.
          </>
        ) : (
          <>
            The damaged files are kept in <code>{visibleSigns(parentFolderPath(files[0]))}</code>,
            with “.corrupt” in their names.
          </>
        )}
      </span>
      <div className={styles.choices}>
        <button type="button" onClick={() => void copyTextToClipboard(files.join('\n'))}>
          {files.length === 1 ? 'Copy path' : 'Copy paths'}
        </button>
        <button type="button" onClick={() => setDismissed([...dismissed, ...files])}>
          Dismiss
        </button>
      </div>
    </div>
  )
}

/** What the operator would call a damaged record. Several may have the same name. */
function nameRecord(key: string | null): string {
  if (key === null) return 'something that it kept for you'
  if (isUnsavedEdit(key)) {
    return `your unsaved text of ${visibleSigns(lastPathSegments(key.slice(UNSAVED_EDIT_PREFIX.length)))}`
  }
  if (isConversation(key)) return 'a chat'
  if (key.includes('mail.drafts')) return 'your mail drafts'
  if (key.includes('layout')) return 'the arrangement of your tabs'
  return 'some of your choices'
}
