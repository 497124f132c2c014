import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { CHATS_KEPT_DAYS, type ConnectedFolder } from '../../shared/workspaces/types.ts'
import { Button } from '../widgets/Button.tsx'
import { Dialog, DialogActions } from '../widgets/Dialog.tsx'
import { ErrorNote } from '../widgets/Note.tsx'
import { useWorkbench } from '../workbench/dock-context.ts'
import styles from './FolderQuestion.module.css'
import type { Workbench } from './workbench.ts'

/**
 * Chats and unsaved text of a folder would else show in another client's, so nothing opens before the
 * operator has said which it is.
 */
export function FolderGate({ workbench, children }: { workbench: Workbench; children: ReactNode }) {
  const registry = useWorkbench((state) => state.workspaces)
  const unsure = (registry?.workspaces ?? []).flatMap((workspace) =>
    workspace.state === 'unsure' ? workspace : [],
  )
  const [isOpen, setIsOpen] = useState(unsure.length === 0)
  // What is open stays, with all that runs there.
  if (!isOpen && unsure.length === 0) setIsOpen(true)
  return (
    <>
      {isOpen && children}
      {unsure[0] && <FolderQuestion workbench={workbench} folder={unsure[0]} unsure={unsure} />}
    </>
  )
}

interface FolderQuestionProps {
  workbench: Workbench
  folder: ConnectedFolder
  unsure: readonly ConnectedFolder[]
}

function FolderQuestion({ workbench, folder, unsure }: FolderQuestionProps) {
  const error = useWorkbench((state) => state.error)
  const [isBusy, setIsBusy] = useState(false)
  const text = useRef<HTMLParagraphElement>(null)
  // It may come while the operator types, and no answer may be given by that.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each folder's question opens anew
  useLayoutEffect(() => text.current?.focus(), [folder.id])

  async function answer(folders: readonly ConnectedFolder[], isSame: boolean): Promise<void> {
    setIsBusy(true)
    await workbench.workspaces.settle(folders, isSame)
    setIsBusy(false)
  }

  const name = `“${folder.name}”`
  return (
    <Dialog
      key={folder.id}
      label={`Is this still ${name}?`}
      title={`Is this still ${name}?`}
      width={480}
      className={styles.question}
      // Only an answer closes it.
      onClose={() => {}}
    >
      <p ref={text} tabIndex={-1}>
        {folder.formerPath ? (
          <>
            {name} was at <Path path={folder.formerPath} />, where there is nothing now. The folder
            at <Path path={folder.path} /> has the same name.
          </>
        ) : (
          <>
            The folder at <Path path={folder.path} /> isn’t the one that was there before. It may be
            a restored backup or a fresh copy, or another folder in its place.
          </>
        )}
      </p>
      <dl className={styles.outcomes}>
        <dt>The same</dt>
        <dd>It keeps its chats, unsaved text and permissions.</dd>
        <dt>Another folder</dt>
        <dd>
          {folder.formerPath && !folder.isNamed
            ? `It isn’t connected, and ${name} stays missing.`
            : `It begins anew. What belongs to ${name} is kept for ${CHATS_KEPT_DAYS} days, in case you connect that again.`}
        </dd>
      </dl>
      {error && <ErrorNote message={error} />}
      <DialogActions>
        {unsure.length > 1 && (
          <Button look="quiet" disabled={isBusy} onClick={() => void answer(unsure, true)}>
            {unsure.length === 2 ? 'Both' : `All ${unsure.length}`} are the same
          </Button>
        )}
        <Button disabled={isBusy} onClick={() => void answer([folder], false)}>
          Another folder
        </Button>
        <Button disabled={isBusy} onClick={() => void answer([folder], true)}>
          The same
        </Button>
      </DialogActions>
    </Dialog>
  )
}

const Path = ({ path }: { path: string }) => <code>{visibleSigns(path)}</code>
