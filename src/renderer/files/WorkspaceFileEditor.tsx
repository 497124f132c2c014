import { Eye, GitCommitVertical, PencilLine, Save } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { TextFileRead } from '../../shared/files/types.ts'
import { Button } from '../widgets/Button.tsx'
import { CopyContentButton } from '../widgets/CopyContentButton.tsx'
import { formatByteSize } from '../widgets/formatters.ts'
import { Note } from '../widgets/Note.tsx'
import type { TextPlace } from '../workbench/dock.ts'
import { CodeEditorHost } from './CodeEditorHost.tsx'
import styles from './FileFaces.module.css'
import { FileHeader } from './FileHeader.tsx'
import { FileMarkdownPreview } from './FileMarkdownPreview.tsx'
import { isEditableName, isMarkdownName } from './file-kinds.ts'

interface WorkspaceFileEditorProps {
  file: TextFileRead
  draft: string
  /** The draft differs from what is stored. */
  dirty: boolean
  busy: boolean
  error: string | null
  /** What the last save or commit came to, until the next change. */
  outcome: string
  /** The file lies in the Core, whose repository can take it. */
  canCommit: boolean
  readOnly?: boolean
  /** A new object shows that place in the text. */
  place?: TextPlace
  onChange: (draft: string) => void
  onClose: () => void
  onSave: () => void
  onCommit: () => void
  onOpenExternal?: () => void
  onSearchReferences?: () => void
  /** Shown above the text. */
  notice?: ReactNode
}

/** A text file: first as a preview, and for the kinds that are written here also as an editor. */
export function WorkspaceFileEditor(props: WorkspaceFileEditorProps) {
  const { file, draft, dirty, busy, error } = props
  const isEditable = !props.readOnly && file.isUtf8 !== false && isEditableName(file.name)
  const [wantsEdit, setWantsEdit] = useState(false)
  const [shownPlace, setShownPlace] = useState<TextPlace>()
  if (props.place !== shownPlace) {
    setShownPlace(props.place)
    // A Markdown preview has no lines to go to, so the place opens the editor.
    if (props.place && isMarkdownName(file.name)) setWantsEdit(true)
  }
  const isEditing = isEditable && wantsEdit
  const showsMarkdown = isMarkdownName(file.name) && !isEditing
  /** Once drawn, the code editor stays, so that looking at the preview doesn't cost the undo steps. */
  const [needsCode, setNeedsCode] = useState(!showsMarkdown)
  if (!showsMarkdown && !needsCode) setNeedsCode(true)
  const canSave = isEditable && dirty && !busy

  return (
    <div className={styles.pane}>
      <FileHeader
        file={file}
        status={`${isEditable ? 'editable' : 'preview only'} · ${formatByteSize(file.size)}`}
        outcome={props.outcome}
        onClose={props.onClose}
      >
        {isEditable && (
          <Button
            look="quiet"
            icon={isEditing ? <Eye aria-hidden="true" /> : <PencilLine aria-hidden="true" />}
            disabled={busy}
            onClick={() => setWantsEdit(!isEditing)}
          >
            {isEditing ? 'Preview' : 'Edit'}
          </Button>
        )}
        <CopyContentButton disabled={busy} onCopy={() => navigator.clipboard.writeText(draft)} />
        {props.onOpenExternal && (
          <Button look="quiet" disabled={busy} onClick={props.onOpenExternal}>
            Open Externally
          </Button>
        )}
        {props.onSearchReferences && (
          <Button look="quiet" disabled={busy} onClick={props.onSearchReferences}>
            References
          </Button>
        )}
        {props.canCommit && (
          <Button
            icon={<GitCommitVertical aria-hidden="true" />}
            disabled={!isEditable || dirty || busy}
            title={
              dirty
                ? 'Save before committing'
                : 'Commit this file to the core repo (local only — deploy to the mini is a separate, gated step)'
            }
            onClick={props.onCommit}
          >
            Commit to core
          </Button>
        )}
        <Button
          look={canSave ? 'primary' : 'plain'}
          icon={<Save aria-hidden="true" />}
          disabled={!canSave}
          onClick={props.onSave}
        >
          {busy ? 'Working' : 'Save'}
        </Button>
      </FileHeader>
      <div className={styles.notes}>
        {error && (
          <Note tone="bad" className="file-error workspace-file-error">
            {error}
          </Note>
        )}
        {file.isUtf8 === false && (
          <Note tone="warning">
            This file isn’t UTF-8 text. It is shown for reading only, since saving it here would
            damage it.
          </Note>
        )}
        {props.notice}
      </div>
      {showsMarkdown && <FileMarkdownPreview text={draft} path={file.path} />}
      {needsCode && (
        <div className={styles.code} hidden={showsMarkdown}>
          <CodeEditorHost
            content={draft}
            fileName={file.name}
            editable={isEditing}
            dirty={dirty}
            place={props.place}
            onChange={props.onChange}
          />
        </div>
      )}
    </div>
  )
}
