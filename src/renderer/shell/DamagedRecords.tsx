import { useEffect, useState } from 'react'
import { isConversation, isUnsavedEdit, UNSAVED_EDITS } from '../../shared/page-state/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { kelvoOS } from '../bridge.ts'
import { classNames } from '../widgets/class-names.ts'
import { copyTextToClipboard } from '../widgets/copy-text.ts'
import { lastPathSegments } from '../widgets/paths.ts'
import { useRequest } from '../workbench/use-request.ts'
import styles from './WorkbenchWindow.module.css'

/** What the app kept for the operator and can't read any more: without a word it would seem lost. */
export function DamagedRecords() {
  const { value: records = [], refresh } = useRequest('damaged-records', kelvoOS.listDamagedRecords)
  const [dismissed, setDismissed] = useState<readonly string[]>([])
  useEffect(() => kelvoOS.onRecordDamaged(() => void refresh()), [refresh])
  return records
    .filter(({ file }) => !dismissed.includes(file))
    .map(({ key, file }) => (
      <div key={file} role="alert" className={classNames(styles.banner, styles.warning)}>
        <span>
          <strong>{nameRecord(key)} can’t be read.</strong> The damaged file is kept as{' '}
          <code>{visibleSigns(file)}</code>.
        </span>
        <span>
          <button type="button" onClick={() => void copyTextToClipboard(file)}>
            Copy path
          </button>
          <button type="button" onClick={() => setDismissed([...dismissed, file])}>
            Dismiss
          </button>
        </span>
      </div>
    ))
}

function nameRecord(key: string | null): string {
  if (key === null) return 'Something that Orrelin OS remembered for you'
  if (isUnsavedEdit(key)) {
    return `Your unsaved text of ${visibleSigns(lastPathSegments(key.slice(UNSAVED_EDITS.length)))}`
  }
  if (isConversation(key)) return 'A chat'
  if (key.includes('mail.drafts')) return 'Your mail drafts'
  if (key.includes('layout')) return 'The arrangement of your tabs'
  return 'One of your choices'
}
